import { z } from 'zod';
import { answeredBy } from './engine.ts';
import { id, text } from './form.ts';

export const reviewQuery = z.object({ scope: z.enum(['mine', 'team']).default('team') });
export type ReviewQuery = z.output<typeof reviewQuery>;

export const dismissReviewRule = z.object({ ticketId: id, kind: z.enum(['owner', 'no_action', 'spam']) });
export type DismissReview = z.output<typeof dismissReviewRule>;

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
