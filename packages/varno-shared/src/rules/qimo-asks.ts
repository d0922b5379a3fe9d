/** Asks to Halvo Qimo in plain words, and the plans that its engine makes of them. */
import { z } from 'zod';
import { ASK_ACTIONS, ASK_KINDS, ASK_VIEWS } from '../vocabulary/qimo-asks.ts';
import { PRIORITIES, TICKET_LIST_VIEWS } from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import { answeredBy } from './engine.ts';
import { id, looseClientKey, neededText, text, time, trimmedText } from './form.ts';

const instruction = neededText(500, inEnglish('Say what you want to handle.'));
const timeZone = trimmedText(0, 64);

export const newAskRule = z.object({
  instruction,
  history: z
    .array(z.object({ said: trimmedText(1, 500), understood: trimmedText(0, 300) }))
    .max(3)
    .default([]),
  previous: z.array(id).max(200).default([]),
  view: z.enum(TICKET_LIST_VIEWS).nullable().default(null),
  picked: z.boolean().default(false),
  ticket: id.nullable().default(null),
  zone: timeZone.nullable().default(null),
  /** The same with every attempt, so that a lost answer is there when the page asks again. */
  clientKey: looseClientKey.optional(),
});
export type NewAsk = z.output<typeof newAskRule>;

export const askStartersQuery = z.object({ ticket: id.optional(), zone: timeZone.optional() });

const priority = z.enum(PRIORITIES).nullable();
const days = z.int().min(1).max(3650).nullable();

const change = {
  action: z.enum(ASK_ACTIONS),
  assigneeId: id.nullable(),
  categoryId: id.nullable(),
  priority,
};

const place = {
  view: z.enum(ASK_VIEWS),
  assignee: z.union([z.literal(['me', 'none']), id]).nullable(),
  mailboxId: id.nullable(),
  categoryId: id.nullable(),
  olderThanDays: days,
  newerThanDays: days,
};

/** One change to the tickets that an option means. */
export const askStepRule = z.object({
  ...change,
  until: time.nullable().default(null),
  words: trimmedText(0, 300).nullable().default(null),
});
export type AskStepRequest = z.output<typeof askStepRule>;

/** Which tickets an option means. */
export const askMatchRule = z.object({
  ...place,
  words: trimmedText(0, 120).nullable(),
  priority: priority.default(null),
  ticketIds: z.array(id).max(200),
});
export type AskMatchRequest = z.output<typeof askMatchRule>;

export const askTicketsRule = z.object({ steps: z.array(askStepRule).max(3), match: askMatchRule });

/** What became of an ask: the page sends the whole record again after each change. */
export const askOutcomeRule = z.object({
  ask: id,
  shown: z.int().min(0).max(6),
  took: z.int().min(0).max(5).nullable(),
  how: z.enum(['listed', 'applied']).nullable(),
  groups: z.int().min(0).max(6).nullable(),
  undone: z.boolean(),
  followed: z.boolean(),
  starter: z.boolean(),
});
export type AskOutcome = z.output<typeof askOutcomeRule>;

/** Reply drafts for several tickets. */
export const askRepliesRule = z.object({
  ids: z.array(id).min(1).max(25),
  words: trimmedText(0, 300).nullable().default(null),
  clientKey: looseClientKey.optional(),
});
export type AskReplies = z.output<typeof askRepliesRule>;

const changedTickets = z.array(id).min(1).max(200);

/** Who answered the senders of these tickets before. */
export const askOwnersRule = z.object({ ids: changedTickets });

/** Whether a sorting rule could do from now on what was just done. */
export const askSortingRule = z.object({
  ids: changedTickets,
  steps: z.array(askStepRule).min(1).max(3),
  words: trimmedText(0, 120).nullable().default(null),
});
export type AskSorting = z.output<typeof askSortingRule>;

const plannedStep = z.looseObject({
  ...change,
  /** The person's local time, as the engine knows no offsets. */
  until: z
    .string()
    .regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/)
    .nullable()
    .default(null),
  words: text(0, 300).nullable().default(null),
});
export type PlannedStep = z.output<typeof plannedStep>;

const plannedMatch = z.looseObject({
  ...place,
  words: text(0, 120).nullable(),
  priority: priority.default(null),
  ticketIds: z.array(id).max(50),
  /** Only among the tickets that the conversation is about. */
  previous: z.boolean(),
});
export type PlannedMatch = z.output<typeof plannedMatch>;

export const askPlanRule = z.looseObject({
  version: z.literal(2),
  kind: z.enum(ASK_KINDS),
  say: text(0, 500),
  options: z
    .array(
      z.looseObject({
        label: text(0, 120),
        steps: z.array(plannedStep).max(3),
        match: plannedMatch,
        /** Its place among all that the engine answered. */
        from: z.int().min(0).optional(),
      }),
    )
    .max(6),
  ask: id.nullable().default(null),
  ...answeredBy,
});
export type AskPlan = z.output<typeof askPlanRule>;

/** The first version, in which an ask stood alone and its plan had one change. */
export const newAskV1Rule = z.object({ instruction });

export const askPlanV1Rule = z.looseObject({
  ...change,
  version: z.literal(1),
  action: z.enum([
    'done',
    'waiting',
    'needs_reply',
    'spam',
    'assign',
    'unassign',
    'category',
    'priority',
    'delete',
    'none',
  ]),
  match: z.looseObject({
    ...place,
    words: text(0, 120).nullable(),
    view: z.enum(['needs_reply', 'waiting', 'done', 'automatic', 'spam', 'all']),
  }),
  summary: text(0, 300),
  question: text(0, 300).nullable(),
  ...answeredBy,
});
