/** What the AI engine gets to know when somebody says what should happen to tickets: subjects and senders, never e-mails. */
import { z } from 'zod';
import type { AskMatchRequest } from '#shared/rules/qimo-asks.ts';
import { wordKey } from '#shared/words.ts';

const named = z.object({ id: z.string(), name: z.string() });
const ticket = z.object({
  id: z.string(),
  number: z.int(),
  subject: z.string(),
  from: z.string(),
  view: z.string(),
  priority: z.string(),
  assigneeId: z.string().nullable(),
  categoryId: z.string().nullable(),
  /** Since its last message. */
  days: z.int(),
});
export const askRecord = z.object({
  instruction: z.string(),
  earlier: z.array(z.object({ said: z.string(), understood: z.string() })),
  /** What the person's clock shows: 2026-11-03T14:05. */
  clock: z.string(),
  weekday: z.string(),
  people: z.array(named.extend({ nickname: z.string().nullable().optional() })),
  me: z.object({ id: z.string() }),
  categories: z.array(named),
  mailboxes: z.array(named),
  /** The inbox view that is open. */
  view: z.string().nullable(),
  /** Those that the talk is about so far, and others that are open. */
  previous: z.array(ticket),
  /** The person picked those in the inbox, and means some of them. */
  picked: z.boolean(),
  tickets: z.array(ticket),
});
export type AskRecord = z.output<typeof askRecord>;

/** A match that leaves no ticket out. */
export const ALL_TICKETS: AskMatchRequest = {
  words: null,
  view: 'all',
  assignee: null,
  mailboxId: null,
  categoryId: null,
  priority: null,
  olderThanDays: null,
  newerThanDays: null,
  ticketIds: [],
};

export const NOT_UNDERSTOOD = wordKey(
  'I did not understand every word of that, so I picked nothing. Say it in other words, or try one of these.',
);
