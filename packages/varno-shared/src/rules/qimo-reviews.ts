import { z } from 'zod';
import { answeredBy } from './engine.ts';
import { id, text } from './form.ts';

export const reviewQuery = z.object({ scope: z.enum(['mine', 'team']).default('team') });
export type ReviewQuery = z.output<typeof reviewQuery>;

export const dismissReviewRule = z.object({ ticketId: id, kind: z.enum(['owner', 'no_action', 'spam']) });
export type DismissReview = z.output<typeof dismissReviewRule>;

const checkinTicket = z.object({
  ref: text(1, 80),
  subject: text(0, 300),
  customer: text(0, 200).nullable(),
  /** Since its last email. */
  days: z.int().min(0),
});

/** A week of an inbox, as the engine reads it: counts, and the subjects of tickets that stand still. */
export const checkinEngineInputRule = z.object({
  version: z.literal(1),
  business: text(0, 160),
  /** In which it is to be written. */
  language: text(1, 40),
  week: z.object({ arrived: z.int(), answered: z.int(), done: z.int() }),
  weekBefore: z.object({ arrived: z.int(), answered: z.int(), done: z.int() }),
  now: z.object({ needReply: z.int(), withNobody: z.int(), waiting: z.int() }),
  /** Customers who wait for the team, the longest first. */
  waitingLongest: z.array(checkinTicket).max(8),
  /** Customers who have not answered the team. */
  goneQuiet: z.array(checkinTicket).max(6),
});
export type CheckinEngineInput = z.output<typeof checkinEngineInputRule>;

/** A weekly check-in as the engine writes it. */
export const checkinEngineReplyRule = z.looseObject({
  title: text(0, 300),
  summary: text(0, 4000),
  moves: z
    .array(
      z.looseObject({
        ref: text(0, 80).nullable(),
        kind: z.enum(['look', 'task', 'reply']),
        text: text(0, 600),
        taskTitle: text(0, 300).nullable(),
      }),
    )
    .max(12),
  ...answeredBy,
});
export type CheckinEngineReply = z.output<typeof checkinEngineReplyRule>;

export const checkinMoveRule = z.object({ state: z.enum(['done', 'dismissed']) });
