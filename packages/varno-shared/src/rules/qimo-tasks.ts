/** What Halvo Qimo does for one ticket or one message. */
import { z } from 'zod';
import { QIMO_TASKS } from '../vocabulary/qimo-asks.ts';
import { PRIORITIES } from '../vocabulary/tickets.ts';
import { answeredBy } from './engine.ts';
import { looseClientKey, text, trimmedText } from './form.ts';

export const newQimoTaskRule = z.object({
  task: z.enum(QIMO_TASKS),
  instruction: trimmedText(0, 800).default(''),
  /** Writes over the draft that is already there. */
  replace: z.boolean().default(false),
  /** Drafts a reply even where none seems needed. */
  replyAnyway: z.boolean().default(false),
  /** Whoever never got the answer asks again under the same one. */
  clientKey: looseClientKey.optional(),
});
export type NewQimoTask = z.output<typeof newQimoTaskRule>;

/** One ticket, as the engine reads it: its e-mails, and never what the team says among itself. */
export const qimoTaskEngineInputRule = z.object({
  version: z.literal(1),
  task: z.enum(QIMO_TASKS),
  /** What the person wants the reply to say. */
  instruction: text(0, 800),
  /** They want one in any case. */
  replyAnyway: z.boolean(),
  business: text(0, 160),
  /** What the team tells of it, a line each. */
  profile: text(0, 6000),
  subject: text(0, 300),
  customer: text(0, 200).nullable(),
  /** The oldest first. */
  messages: z
    .array(
      z.object({
        from: z.enum(['customer', 'team']),
        name: text(0, 200),
        at: text(0, 40),
        text: text(0, 6000),
      }),
    )
    .max(12),
  categories: z.array(text(1, 60)).max(100),
  savedReplies: z.array(z.object({ name: text(1, 120), text: text(1, 4000) })).max(8),
  /** What the CRM knows of the client, a line each. */
  clientRecords: z.array(text(1, 300)).max(40),
});
export type QimoTaskEngineInput = z.output<typeof qimoTaskEngineInputRule>;

export const qimoTaskEngineReplyRule = z.looseObject({
  task: z.enum(QIMO_TASKS),
  title: text(0, 300),
  text: text(0, 20_000),
  points: z.array(text(0, 600)).max(12),
  category: text(0, 60).nullable(),
  priority: z.enum(PRIORITIES).nullable(),
  savedReply: text(0, 120).nullable(),
  confident: z.boolean(),
  replyNeeded: z.boolean().default(true),
  ...answeredBy,
});
export type QimoTaskEngineReply = z.output<typeof qimoTaskEngineReplyRule>;

/** Pictures that are to be named before they are sent, and where they will be read. */
export const photoNamesEngineInputRule = z.object({
  version: z.literal(1),
  context: z.object({
    where: z.enum(['email', 'chat']),
    subject: trimmedText(0, 300).nullable(),
    place: trimmedText(0, 120).nullable(),
    text: trimmedText(0, 2000).nullable(),
  }),
  photos: z
    .array(
      z.object({
        ref: z.string().regex(/^[A-Za-z0-9_-]{1,40}$/),
        name: trimmedText(1, 200),
        mime: z.literal('image/jpeg'),
        data: text(1, 400_000),
      }),
    )
    .min(1)
    .max(25),
});
export type PhotoNamesEngineInput = z.output<typeof photoNamesEngineInputRule>;

export const photoNamesEngineReplyRule = z.looseObject({
  version: z.literal(1),
  names: z.array(z.looseObject({ ref: text(0, 40), name: text(1, 80) })).max(25),
  ...answeredBy,
});
