/**
 * What the task screens ask Sibbo. Whoever leaves a screen and comes back waits for the same answer, and an answer that got lost is
 * there when the same is asked again.
 */
import type { SibboAnswer } from '#shared/records/sibbo.ts';
import type { DictateTarget } from '#shared/vocabulary/sibbo.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askForTask } from '../queries.ts';

export type TaskQuestion = {
  ask: 'sort' | 'reply' | 'dictate';
  words?: string;
  ticketId?: string | null;
  /** What dictated words become. */
  dictate?: DictateTarget;
  /** Cards that make way for the answer's. */
  replaces?: readonly string[];
  /** Tickets that were left out of them. */
  leftOut?: readonly string[];
  /** The card whose words are written anew. */
  insteadOf?: string;
};

type Asked = { clientKey: string; answer?: Promise<SibboAnswer> };
const asked = new Map<string, Asked>();

/** `asker`: the membership of whoever asks, as the page may go on in another organization. */
export function askTask(asker: string, question: TaskQuestion): Promise<SibboAnswer> {
  const name = nameOf(asker, question);
  const { clientKey = newClientKey(), answer: underway } = asked.get(name) ?? {};
  if (underway) return underway;
  const answer = send(question, clientKey).then(
    (answered) => {
      forget(name, clientKey);
      return answered;
    },
    (error: unknown) => {
      if (wasRefused(error)) forget(name, clientKey);
      else asked.set(name, { clientKey });
      throw error;
    },
  );
  asked.set(name, { clientKey, answer });
  return answer;
}

/** Nobody waits for it any more: whoever asks the same again wants another answer. */
export const letGo = (asker: string, question: TaskQuestion): void =>
  void asked.delete(nameOf(asker, question));

const nameOf = (asker: string, question: TaskQuestion): string => JSON.stringify([asker, question]);

function forget(name: string, clientKey: string): void {
  if (asked.get(name)?.clientKey === clientKey) asked.delete(name);
}

const send = ({ ask, words = '', ticketId = null, dictate, ...more }: TaskQuestion, clientKey: string) =>
  askForTask({
    ask,
    words,
    history: [],
    place: null,
    focus: { ticketId, dictate: dictate ?? null },
    about: null,
    draws: ['board.make'],
    typed: false,
    insteadOf: more.insteadOf ?? null,
    replaces: [...(more.replaces ?? [])],
    leftOut: [...(more.leftOut ?? [])],
    clientKey,
  });
