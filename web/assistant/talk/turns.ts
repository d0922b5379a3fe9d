/** Questions and answers, as the sheet shows them and as Sibbo hears of them again. */
import type { AskedTicket, SavedTurn, SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import { sibboAgentLimits as limits, type SibboAsk } from '#shared/vocabulary/sibbo.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import { actionTitle } from '../actions/words.ts';
import { replyTitle } from '../day/day-item.ts';
import type { AskedWords } from '../own-words.ts';

export type Question = AskedWords & {
  ask: SibboAsk;
  /** What the person's turn shows. */
  shown: string;
  /** The ticket that it is about. */
  ticketId?: string | null | undefined;
  /** The record whose button asks. */
  about?: SibboChatRequest['about'] | undefined;
  /** The person wrote or spoke these words. */
  typed?: boolean;
  /** The card whose words are written anew. */
  insteadOf?: string;
};

export type ChatTurn =
  /** `again`: what asks once more, where that is still known. */
  | { from: 'person'; text: string; unanswered?: { again: Question | null } }
  | { from: 'sibbo'; result: SibboAnswer }
  /** Of an earlier chat: its words, and its cards as they stand now. */
  | { from: 'saved'; text: string; sample: boolean; actions: readonly SibboAction[] };

export const quickAskLabels: Record<Exclude<SibboAsk, 'chat'>, Word> = {
  ideas: wordKey('Give me 3 ideas'),
  day: wordKey('Sum up my day'),
  numbers: wordKey('Check my numbers'),
  reply: wordKey('Reply'),
  dictate: wordKey('Dictate'),
  sort: wordKey('Sort new tickets'),
};

/** What the person's turn shows. */
export function askTurnText(ask: SibboAsk, words: string, ticket?: AskedTicket): string {
  if (ask === 'chat') return words;
  const label = ticket ? replyTitle(ticket) : translate(quickAskLabels[ask]);
  return words ? translate('{ask}: {words}', { ask: label, words }) : label;
}

export const savedTurnsToChat = (turns: readonly SavedTurn[]): ChatTurn[] =>
  turns.flatMap((turn): ChatTurn[] => {
    if (turn.from === 'person') {
      const { ask = 'chat', text: words, about, ticket, failed } = turn;
      const text = askTurnText(ask, words, ticket);
      // A reply needs its ticket, which may be gone.
      const isPossible = ask !== 'reply' || ticket !== undefined;
      const again = isPossible ? { ask, words, shown: text, about, ticketId: ticket?.id } : null;
      return text ? [{ from: 'person', text, ...(failed && { unanswered: { again } }) }] : [];
    }
    const { text, sample, actions } = turn;
    return text || actions.length > 0 ? [{ from: 'saved', text, sample, actions }] : [];
  });

/** Each question with its answers, the newest first. */
export function pairTurns(turns: readonly ChatTurn[]): { key: number; turns: ChatTurn[] }[] {
  const pairs: { key: number; turns: ChatTurn[] }[] = [];
  for (const [key, turn] of turns.entries()) {
    const last = pairs.at(-1);
    if (turn.from === 'person' || !last) pairs.push({ key, turns: [turn] });
    else last.turns.push(turn);
  }
  return pairs.toReversed();
}

export const historyOf = (turns: readonly ChatTurn[]): SibboChatRequest['history'] =>
  turns.slice(-limits.history).map((turn) => {
    const text = turn.from === 'sibbo' ? agentAnswerHistoryText(turn.result) : turn.text;
    return { from: turn.from === 'person' ? 'person' : 'sibbo', text: text.slice(0, limits.historyText) };
  });

/** What it said, a line for each thing. */
export const answerLines = ({ text, ideas, numbers }: SibboAnswer['answer']): string[] =>
  [
    text,
    ...ideas.map(({ title, detail }) => `${title}: ${detail}`),
    ...numbers.map((one) => `${one.said} → ${one.answer}${one.ok ? '' : ' (corrected)'}`),
  ].filter(Boolean);

export const agentAnswerHistoryText = ({ answer, actions }: SibboAnswer): string =>
  [...answerLines(answer), ...actions.map(({ card }) => actionTitle(card))]
    .join('\n')
    .slice(0, limits.historyText);

/** The card shows how it stands now, wherever in the chat it is. */
export const withAction = (turns: readonly ChatTurn[], changed: SibboAction): ChatTurn[] =>
  turns.map((turn) => {
    const replaced = (actions: readonly SibboAction[]) =>
      actions.map((action) => (action.id === changed.id ? changed : action));
    if (turn.from === 'saved') return { ...turn, actions: replaced(turn.actions) };
    if (turn.from === 'person') return turn;
    return { from: 'sibbo', result: { ...turn.result, actions: replaced(turn.result.actions) } };
  });
