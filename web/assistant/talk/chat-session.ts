/**
 * One chat with Sibbo while its sheet is open. The server keeps it too: an answer that comes later waits there, among the
 * earlier chats. So the device keeps a question with its key and the chat that it began, which `askOnce` does not know.
 */
import type { SavedChat, SibboAction } from '#shared/records/sibbo.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { createStore, type Readable, type Store } from '#web/foundation/store.ts';
import { askSibbo, readAction, type SibboQuestion } from '../queries.ts';
import { readSavedChat, type SibboPlace, writeSavedChat } from './place.ts';
import { type ChatTurn, historyOf, type Question, savedTurnsToChat, withAction } from './turns.ts';

export type ChatState = {
  chatId: string;
  turns: readonly ChatTurn[];
  isAsking: boolean;
  /** Why the last question got no answer. */
  error: unknown;
  /** An earlier chat that is fetched, or whose last answer is still to come. */
  followed: string | null;
};

export type ChatSession = ReturnType<typeof createChatSession>;

/** What is typed. A question goes back there when it got no answer. */
type Typed = { text: string; asked: Asked | null };
/** The same question goes under the same key, so that an answer that got lost is there at once. `at`: in milliseconds. */
type Asked = { question: string; words: string; chatId: string; clientKey: string; at: number };

/** Later the same words are another question: the day has gone on. */
const SAME_FOR_MS = 10 * 60_000;

/** Those whose answers this page waits for. */
const underway = new Set<string>();

type Person = { userId: string; membershipId: string };

export function createChatSession({ userId, membershipId }: Person, place: SibboPlace | null) {
  const typed: Store<Typed> = unsentStore<Typed>(`sibbo.${place?.id ?? ''}.${membershipId}`, {
    text: '',
    asked: null,
  });
  const left = typed.get().asked;
  // Its page has gone before there was an answer.
  if (left && !underway.has(left.clientKey)) giveBack(left);

  const store = createStore<ChatState>({
    chatId: crypto.randomUUID(),
    turns: [],
    isAsking: false,
    error: null,
    followed: place && readSavedChat(userId, place),
  });
  const change = (part: Partial<ChatState>) => store.set((old) => ({ ...old, ...part }));

  /** What was typed meanwhile stays. */
  function giveBack({ words, ...attempt }: Asked): void {
    typed.set(({ text }) => ({ text: text.trim() ? text : words, asked: { ...attempt, words: '' } }));
  }

  function attemptAt(question: string, words: string, isFirst: boolean): Asked {
    const { chatId } = store.get();
    const last = typed.get().asked;
    const isSame = last?.question === question && Date.now() - last.at < SAME_FOR_MS;
    if (isSame && (isFirst || last.chatId === chatId)) return { ...last, words };
    return { question, words, chatId, clientKey: newClientKey(), at: Date.now() };
  }

  async function ask(question: Question): Promise<void> {
    const { turns } = store.get();
    if (isBusy(store.get())) return;
    const { shown, typed: isTyped = false, insteadOf = null, ticketId = null, about = null } = question;
    const words = question.words.slice(0, limits.words);
    // Asked once more, it stands there once.
    const last = turns.at(-1);
    const isAgain = last?.from === 'person' && last.unanswered !== undefined && last.text === shown;
    const earlier = isAgain ? turns.slice(0, -1) : turns;
    const attempt = attemptAt(
      JSON.stringify([question.ask, words, ticketId, insteadOf, about]),
      isTyped ? words : '',
      earlier.length === 0,
    );
    const { clientKey, chatId } = attempt;
    change({
      chatId,
      turns: [...earlier, { from: 'person', text: shown }],
      isAsking: true,
      error: null,
      followed: null,
    });
    if (place) writeSavedChat(userId, place, chatId);
    underway.add(clientKey);
    typed.set(({ text }) => ({ text: isTyped && text.trim() === words ? '' : text, asked: attempt }));
    const forget = () =>
      typed.set((now) => (now.asked?.clientKey === clientKey ? { ...now, asked: null } : now));
    const takeOut = () =>
      typed.set((now) => {
        // Another window has put the words back: it could not know that this one still waits.
        const isBack = now.asked?.clientKey === clientKey && now.asked.words !== attempt.words;
        return isBack && now.text.trim() === words ? { ...now, text: '' } : now;
      });
    const request: SibboQuestion = {
      ask: question.ask,
      words,
      ...(question.english &&
        question.english !== words && { english: question.english.slice(0, limits.words) }),
      history: historyOf(earlier),
      place: place && { kind: place.kind, id: place.id },
      focus: { ticketId, dictate: null },
      about,
      draws: ['board.make'],
      typed: isTyped,
      insteadOf,
      replaces: [],
      leftOut: [],
      clientKey,
    };
    try {
      const result = await askSibbo(chatId, request);
      takeOut();
      forget();
      change({ turns: [...store.get().turns, { from: 'sibbo', result }], isAsking: false });
      // Its place is taken, unless the person has pressed it meanwhile.
      if (insteadOf) readAction(insteadOf).then(takeAction, () => {});
    } catch (failure) {
      giveBack(attempt);
      if (wasRefused(failure)) forget();
      const unanswered = { from: 'person', text: shown, unanswered: { again: question } } as const;
      change({ turns: [...store.get().turns.slice(0, -1), unanswered], isAsking: false, error: failure });
      askQimoConsent(failure, () => void ask(question));
    } finally {
      underway.delete(clientKey);
    }
  }

  const takeAction = (action: SibboAction) => change({ turns: withAction(store.get().turns, action) });

  return {
    state: store as Readable<ChatState>,
    typed,
    ask,
    takeAction,
    open: (chatId: string) => {
      if (!isBusy(store.get())) change({ followed: chatId });
    },
    /** The chat that was followed, as it stands; null where it is not to be had. */
    takeSaved: (saved: SavedChat | null) => {
      const { followed, isAsking } = store.get();
      if (followed === null || isAsking) return;
      if (!saved || saved.id !== followed || saved.turns.length === 0) {
        change({ followed: null });
        return;
      }
      const { id, turns, answering } = saved;
      change({
        chatId: id,
        turns: savedTurnsToChat(turns),
        error: null,
        followed: answering ? id : null,
      });
    },
    /** What Sibbo is still at work on from before waits among the earlier chats. */
    startNew: () => {
      if (store.get().isAsking) return;
      if (place) writeSavedChat(userId, place, null);
      change({ chatId: crypto.randomUUID(), turns: [], error: null, followed: null });
    },
  };
}

/** Sibbo is at work on a question, perhaps on one that was asked before the sheet was opened. */
export const isBusy = ({ isAsking, followed, chatId }: ChatState): boolean => isAsking || followed === chatId;
