/** What a help chat shows, and what changes it: plain functions. */
import type { HelpInfo, HelpSession, HelpTurn } from '#shared/records/help.ts';

type HelpScreen = 'loading' | 'unavailable' | 'consent' | 'ai' | 'person' | 'ended';

/**
 * `screen` decides what is drawn, while `pending` and `retrying` mark work under way on it.
 * Failure clears the marker and sets `note`; the turns stay as they were.
 */
export type HelpChatState = {
  screen: HelpScreen;
  info: HelpInfo | null;
  session: HelpSession | null;
  /** Oldest first. */
  turns: HelpTurn[];
  /**
   * Null until a session or a handover brings one, and it may stay null even then.
   */
  ticketNumber: number | null;
  /** A question that is being answered. */
  pending: { text: string; key: string } | null;
  /** The answer that did not help and is being tried again. */
  retrying: string | null;
  /** Why something failed or ended. The chat's own are keys of sentences, translated when they are shown. */
  note: string | null;
};

export const helpChatStart: HelpChatState = {
  screen: 'loading',
  info: null,
  session: null,
  turns: [],
  ticketNumber: null,
  pending: null,
  retrying: null,
  note: null,
};

type HelpChatAction =
  | { type: 'info'; info: HelpInfo }
  | { type: 'unavailable'; note?: string }
  | { type: 'session'; session: HelpSession }
  | { type: 'asking'; text: string; key: string }
  | { type: 'answered'; question: HelpTurn; answer: HelpTurn }
  | { type: 'ask-failed'; note: string }
  | { type: 'retrying'; turnId: string }
  | { type: 'retried'; answer: HelpTurn }
  | { type: 'retry-failed'; note: string }
  | { type: 'handed-off'; ticketNumber: number | null }
  | { type: 'ended'; note?: string }
  | { type: 'restart' };

/**
 * Returns a new state and leaves the old one untouched. Requests and their timing belong to the
 * caller, which reports their outcome as actions.
 */
export function helpChatReducer(state: HelpChatState, action: HelpChatAction): HelpChatState {
  switch (action.type) {
    case 'info': {
      const { info } = action;
      // Information that arrives after a session must not throw the person back to the consent
      // form, so the session's screen is kept. If help is unavailable, that wins either way.
      const screen = state.session ? state.screen : 'consent';
      return { ...state, info, screen: info.available ? screen : 'unavailable' };
    }
    case 'unavailable':
      return { ...state, screen: 'unavailable', note: action.note ?? null };
    case 'session': {
      const { session } = action;
      const { turns, ticketNumber } = session;
      const screen = screenForSession(session);
      // The server's session replaces the turns outright instead of merging, and clears any
      // question or retry still marked as running.
      return { ...state, session, screen, turns, ticketNumber, pending: null, retrying: null, note: null };
    }
    case 'asking':
      return { ...state, pending: { text: action.text, key: action.key }, note: null };
    case 'answered': {
      const turns = mergeTurns(state.turns, [action.question, action.answer]);
      return { ...state, turns, pending: null, note: null };
    }
    case 'ask-failed':
      return { ...state, pending: null, note: action.note };
    case 'retrying':
      return { ...state, retrying: action.turnId, note: null };
    case 'retried':
      return { ...state, turns: mergeTurns(state.turns, [action.answer]), retrying: null };
    case 'retry-failed':
      return { ...state, retrying: null, note: action.note };
    // Session and turns remain, so the talk with the assistant still stands above the messages of
    // Halvo Support.
    case 'handed-off':
      return { ...state, screen: 'person', ticketNumber: action.ticketNumber, note: null };
    case 'ended':
      // Built from the start state, so session, turns and ticket are gone; `info` survives because
      // it does not belong to one chat.
      return { ...helpChatStart, info: state.info, screen: 'ended', note: action.note ?? null };
    case 'restart':
      return {
        ...helpChatStart,
        info: state.info,
        screen: state.info?.available ? 'consent' : 'unavailable',
      };
    default:
      // Fails to compile when an action type has no case above.
      return action satisfies never;
  }
}

const screenForSession = ({ state }: HelpSession): HelpScreen =>
  state === 'person' || state === 'ended' ? state : 'ai';

/** Only those that are not there yet. */
function mergeTurns(turns: HelpTurn[], more: readonly HelpTurn[]): HelpTurn[] {
  // For turns q1, a1 and the newcomers q1, a2 the result is q1, a1, a2: the copy already held
  // wins, and new ones go to the end.
  const known = new Set(turns.map(({ id }) => id));
  return [...turns, ...more.filter(({ id }) => !known.has(id))];
}

export const lastAssistantTurn = (turns: readonly HelpTurn[]): HelpTurn | undefined =>
  turns.findLast(({ role }) => role === 'assistant');

/**
 * Compared by id. A question still in `pending` is not among the turns, so it does not take the
 * offer away from the answer before it.
 */
const isLastAnswer = ({ screen, turns }: HelpChatState, turn: HelpTurn): boolean =>
  screen === 'ai' && turn.role === 'assistant' && lastAssistantTurn(turns)?.id === turn.id;

/** A person can take the conversation over from here. */
export const offersPerson = (state: HelpChatState, turn: HelpTurn): boolean =>
  isLastAnswer(state, turn) && turn.route === 'team' && turn.canAskPerson;

export const offersDidntWork = isLastAnswer;

/**
 * A starter that failed leaves no turn and no `pending`, so the list appears again. Before `info`
 * has loaded, the count is taken as 0.
 */
export const showsStarters = ({ screen, turns, pending, info }: HelpChatState): boolean =>
  screen === 'ai' && turns.length === 0 && !pending && (info?.starters.length ?? 0) > 0;

/** What comes back to the text box. What was typed meanwhile stays, below it. */
export const givenBack = (failed: string, typed: string): string =>
  typed.trim() ? `${failed}\n${typed}` : failed;
