/**
 * What people ask Sibbo. Beside it: what Sibbo looks up (`sibbo-lookups.ts`), proposes (`sibbo-actions.ts`) and remembers
 * (`sibbo-memories.ts`), and how the AI engine is asked (`sibbo-engine.ts`).
 */
import { z } from 'zod';
import { AGENT_ASKS, DICTATE_TARGETS, sibboAgentLimits as limits, SIBBO_ASKS } from '../vocabulary/sibbo.ts';
import { HOURLY_RATE } from '../vocabulary/sibbo-week.ts';
import { inEnglish } from '../words.ts';
import { answeredBy, engineInfoRule } from './engine.ts';
import { id, looseClientKey, text, trimmedText } from './form.ts';
import { deviceZone } from './own-day.ts';
import { filePlace } from './sibbo-lookups.ts';
import { answerFields, calendarDay, placeKind, questionFields, speaker, timeZoneName } from './sibbo-talk.ts';

const asked = {
  words: questionFields.words.default(''),
  history: z
    .array(z.object({ from: speaker, text: text(0, limits.historyText) }))
    .max(limits.history)
    .default([]),
  /** The conversation that the person asks from. */
  place: z.object({ kind: placeKind, id }).nullable().default(null),
  /** By its clocks the person says "tomorrow at 9". */
  zone: deviceZone.nullable().default(null),
};

/** The chat that a question goes on with. Its id is the page's own. */
export const sibboChatQuery = z.object({ chat: id.optional() });

const focus = z.object({
  /** The ticket that is open, or that the ask is about. */
  ticketId: id.nullable().default(null),
  dictate: z.enum(DICTATE_TARGETS).nullable().default(null),
});

/** The record whose button asked. Sibbo looks it up first, so that none of the same name is taken for it. */
const about = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('client'), id }),
  z.object({ kind: z.literal('file'), place: filePlace, id }),
]);

export const sibboChatRule = z
  .object({
    ask: z.enum(AGENT_ASKS),
    ...asked,
    focus: focus.default({ ticketId: null, dictate: null }),
    about: about.nullable().default(null),
    /** What a button of ours says in English, where the page says it in another language: plain rules read nothing else. */
    english: text(1, limits.words).optional(),
    /** Cards that the page can show beyond the usual ones. */
    draws: z.array(z.literal('board.make')).max(8).optional(),
    /** The person typed or spoke these words. Only such words are worth remembering: what stands on a button may be a stranger's. */
    typed: z.boolean().default(false),
    /** The card whose words are to be written anew, such as shorter. The new one takes its place. */
    insteadOf: id.nullable().default(null),
    /** Cards that wait from an earlier answer. They go along, and make way for the new ones once there are some. */
    replaces: z.array(id).max(limits.replaces).default([]),
    /** Tickets that the person has left out of these. */
    leftOut: z.array(id).max(limits.leftOut).default([]),
    /** The same with every attempt, so that a lost answer is there when the page asks again. */
    clientKey: looseClientKey.optional(),
  })
  .check(({ value: { ask, words: said, focus: on }, issues }) => {
    const missing = (path: string[], message: string) =>
      issues.push({ code: 'custom', path, message, input: said });
    if ((ask === 'chat' || ask === 'dictate') && said === '')
      missing(['words'], inEnglish('Say something to Sibbo.'));
    if (ask === 'reply' && on.ticketId === null)
      missing(['focus', 'ticketId'], inEnglish('Choose a ticket.'));
    if (ask === 'dictate' && on.dictate === null)
      missing(['focus', 'dictate'], inEnglish('Choose what this becomes.'));
  });
export type SibboChatRequest = z.output<typeof sibboChatRule>;

/** `done`: also what was undone since. */
export const actionListQuery = z.object({
  status: z.enum(['proposed', 'done']).default('done'),
  limit: z.coerce.number().int().min(1).max(100).default(50),
});
export const receiptQuery = z.object({ week: calendarDay.optional() });
export const sibboPrefsRule = z.object({
  hourlyRateMinor: z.int().min(HOURLY_RATE.least).max(HOURLY_RATE.most),
});

export const simpleChatRule = z
  .object({ ask: z.enum(SIBBO_ASKS), ...asked, clientKey: looseClientKey.optional() })
  .refine((chat) => chat.ask !== 'chat' || chat.words !== '', {
    path: ['words'],
    message: inEnglish('Say something to Sibbo.'),
  });
export type SimpleChatRequest = z.output<typeof simpleChatRule>;

export const simpleChatEngineInputRule = z.object({
  version: z.literal(1),
  ask: z.enum(SIBBO_ASKS),
  ...questionFields,
  person: z.object({ firstName: trimmedText(0, 80).nullable() }),
  when: z.object({ today: calendarDay, timeZone: timeZoneName.nullable() }),
});
export type SimpleChatEngineInput = z.output<typeof simpleChatEngineInputRule>;

export const simpleChatEngineReplyRule = z.object({
  version: z.literal(1),
  ...answerFields,
  /** Plain rules made it up. */
  invented: z.boolean().optional(),
  ...answeredBy,
  engine: engineInfoRule.strip(),
});
export type SimpleChatEngineReply = z.output<typeof simpleChatEngineReplyRule>;

/** Opens a file that Sibbo has found. */
export const openFoundFileRule = z.object({ place: filePlace, fileId: id });
export type FileOfPlace = z.output<typeof openFoundFileRule>;
