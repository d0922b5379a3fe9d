/** What Halvo Qimo offers to do by itself from now on: habits it saw, and giving new tickets to people. */
import { z } from 'zod';
import { HABIT_KINDS, OFFER_ANSWERS } from '../vocabulary/qimo-asks.ts';
import { answeredBy } from './engine.ts';
import { day, id, text, trimmedText } from './form.ts';

/** The answer to an offered habit, or to the offer to give new tickets to people. */
export const offerAnswerRule = z.object({ answer: z.enum(OFFER_ANSWERS) });

/**
 * Plain fields rather than a rule, so that they can be spread into several variants: `move` takes
 * them as they are, the conditions with the board's name added.
 */
const stage = { stageId: id, stageName: text(0, 60) };
const boardStage = { ...stage, boardName: text(0, 80) };

/**
 * A habit pairs a condition, `when`, with an action, `that`, and each is told apart by its own
 * `kind`. Unknown keys survive at the top level, but the plain objects inside drop theirs.
 */
export const habitRule = z.looseObject({
  id,
  kind: z.enum(HABIT_KINDS),
  text: text(0, 600),
  when: z.discriminatedUnion('kind', [
    z.object({
      kind: z.literal('sender'),
      by: z.enum(['domain', 'address']),
      value: text(0, 254),
      name: text(0, 200).nullable(),
    }),
    z.object({ kind: z.literal('task_done'), title: text(0, 200), ...boardStage }),
    z.object({ kind: z.literal('stage_entered'), ...boardStage }),
  ]),
  that: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('status'), status: z.enum(['done', 'spam']) }),
    z.object({ kind: z.literal('category'), categoryId: id, name: text(0, 40) }),
    z.object({ kind: z.literal('assign'), membershipId: id, name: text(0, 120) }),
    z.object({ kind: z.literal('move'), ...stage }),
    z.object({ kind: z.literal('task'), title: text(0, 200) }),
  ]),
  cases: z.int().min(0),
  done: z.int().min(0),
  firstAt: day,
  lastAt: day,
  offeredAt: text(0, 40),
});
export type Habit = z.output<typeof habitRule>;

/**
 * One to three digits after the p: `p7` passes and `p1000` does not.
 */
const personRef = z.string().regex(/^p\d{1,3}$/);
/** What a person takes care of, in the team's own words. */
const handles = trimmedText(0, 200).nullable();
const category = trimmedText(0, 40).nullable();

export const assignPersonRule = z.object({ membershipId: id, handles });

/**
 * Needs at least one message and one person, or it is refused. People carry a `ref` and no
 * membership id, so whoever sends this must remember which ref stands for whom to make use of the
 * reply.
 */
export const assignEngineInputRule = z.object({
  version: z.literal(1),
  ticket: z.object({
    subject: trimmedText(0, 300),
    category,
    mailbox: trimmedText(0, 80).nullable(),
    fromName: trimmedText(0, 200).nullable(),
    fromDomain: trimmedText(0, 200).nullable(),
  }),
  messages: z.array(trimmedText(1, 2000)).min(1).max(3),
  people: z
    .array(
      z.object({
        ref: personRef,
        name: trimmedText(1, 60),
        role: z.enum(['owner', 'admin', 'manager', 'staff']),
        handles,
        recent: z.array(z.object({ subject: trimmedText(0, 200), category })).max(8),
      }),
    )
    .min(1)
    .max(60),
});
export type AssignEngineInput = z.output<typeof assignEngineInputRule>;

/**
 * Only the form of `ref` is checked here: `p999` passes even when 60 people at most were sent.
 * Matching it to a person of the input is left to the caller.
 */
export const assignEngineReplyRule = z.looseObject({
  version: z.literal(1),
  /** Null means nobody. */
  ref: personRef.nullable(),
  why: z.enum(['named', 'their_work', 'handled_before', 'unsure']),
  ...answeredBy,
});
export type AssignEngineReply = z.output<typeof assignEngineReplyRule>;
