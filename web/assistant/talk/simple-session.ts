/** A short talk with Sibbo, which is gone when its sheet closes. Only a question that got no answer waits in its box. */
import type { SimpleAnswer } from '#shared/records/sibbo.ts';
import { SIBBO_ASK_LIMITS as limits, type SimpleAsk } from '#shared/vocabulary/sibbo.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { askOnce, NO_ATTEMPTS } from '#web/foundation/send-once.ts';
import { createStore, type Readable, type Store } from '#web/foundation/store.ts';
import { askSimply } from '../queries.ts';
import type { SibboPlace } from './place.ts';
import { answerLines } from './turns.ts';

/**
 * An answer's turn carries the whole answer, since both the screen and the history sent with later
 * questions are made from it.
 */
export type SimpleTurn = { from: 'person'; text: string } | ({ from: 'sibbo' } & SimpleAnswer);
export type SimpleQuestion = { ask: SimpleAsk; words: string; shown: string; typed: boolean };
type SimpleState = { turns: readonly SimpleTurn[]; isAsking: boolean; error: unknown };
/** `asked`: the question that waits for its answer. */
type Typed = { text: string; asked: string };
/** Those whose answers this page waits for. */
const underway = new Set<Store<Typed>>();

export type SimpleSession = ReturnType<typeof createSimpleSession>;

export function createSimpleSession(membershipId: string, place: SibboPlace | null) {
  const typed = unsentStore<Typed>(`sibbo-talk.${place?.id ?? ''}.${membershipId}`, { text: '', asked: '' });
  // What was typed meanwhile stays.
  const giveBack = () => typed.set(({ text, asked }) => ({ text: text.trim() ? text : asked, asked: '' }));
  // Its page has gone before there was an answer.
  if (typed.get().asked && !underway.has(typed)) giveBack();
  const store = createStore<SimpleState>({ turns: [], isAsking: false, error: null });
  const change = (part: Partial<SimpleState>) => store.set((old) => ({ ...old, ...part }));
  // Lives as long as the session, so that `askOnce` can know a repeated request from a new one.
  const attempts = createStore(NO_ATTEMPTS);

  async function ask(question: SimpleQuestion): Promise<void> {
    const { turns, isAsking } = store.get();
    // One question at a time: the answer is added at the end, so a second question in between
    // would part it from its own.
    if (isAsking) return;
    const { shown, typed: isTyped } = question;
    const words = question.words.slice(0, limits.words);
    // A failed question stays as the last turn. If the same text is asked again, that turn is
    // taken off first: one turn becomes none and then one again, and the history does not hold the
    // question twice.
    const last = turns.at(-1);
    // Asked once more, it stands there once.
    const earlier = last?.from === 'person' && last.text === shown ? turns.slice(0, -1) : turns;
    change({ turns: [...earlier, { from: 'person', text: shown }], isAsking: true, error: null });
    // Words from elsewhere are not stored as waiting, so they never appear in the box.
    if (isTyped) {
      underway.add(typed);
      // Done before the request, so the question is already kept if the page goes. Text that
      // differs from what was sent stays.
      typed.set(({ text }) => ({ text: text.trim() === words ? '' : text, asked: words }));
    }
    const request = {
      ask: question.ask,
      words,
      history: simpleHistory(earlier),
      place: place && { kind: place.kind, id: place.id },
    };
    try {
      const { answer } = await askOnce(attempts, request, askSimply);
      // Another window may have put them back.
      typed.set(({ text, asked: left }) => ({ text: !left && text.trim() === words ? '' : text, asked: '' }));
      change({ turns: [...store.get().turns, { from: 'sibbo', answer }], isAsking: false });
    } catch (failure) {
      // Runs before the consent question, and `isAsking` is false by then too; otherwise a repeat
      // from there would be turned away at the top.
      giveBack();
      change({ isAsking: false, error: failure });
      askQimoConsent(failure, () => void ask(question));
    } finally {
      // Runs after success and failure alike. If the store stayed in the set, a later session on
      // this page would not give back a question left in it.
      underway.delete(typed);
    }
  }

  return { state: store as Readable<SimpleState>, typed, ask };
}

/**
 * Takes the newest turns and cuts each text to its limit. The question being asked is not among
 * them, as it goes in the request's own `words`.
 */
const simpleHistory = (turns: readonly SimpleTurn[]) =>
  turns.slice(-limits.history).map((turn) => ({
    from: turn.from,
    text: (turn.from === 'person' ? turn.text : simpleAnswerHistoryText(turn.answer)).slice(
      0,
      limits.historyText,
    ),
  }));

/**
 * An answer as plain lines, cut to the length that the history allows for one turn.
 */
export const simpleAnswerHistoryText = (answer: SimpleAnswer['answer']): string =>
  answerLines(answer).join('\n').slice(0, limits.historyText);
