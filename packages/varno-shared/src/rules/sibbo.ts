import { z } from 'zod';
import { SIBBO_ASK_LIMITS as limits, SIBBO_ASKS, SIBBO_MOODS } from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { answeredBy, engineInfoRule } from './engine.ts';
import { id, text, time, trimmedText } from './form.ts';

const words = trimmedText(0, limits.words);
const speaker = z.enum(['person', 'sibbo']);
const placeKind = z.enum(['channel', 'chat']);

export const simpleChatRule = z
  .object({
    ask: z.enum(SIBBO_ASKS),
    words: words.default(''),
    history: z
      .array(z.object({ from: speaker, text: text(0, limits.historyText) }))
      .max(limits.history)
      .default([]),
    /** The conversation that the person asks from. */
    place: z.object({ kind: placeKind, id }).nullable().default(null),
  })
  .refine((asked) => asked.ask !== 'chat' || asked.words !== '', {
    path: ['words'],
    message: inEnglish('Say something to Sibbo.'),
  });
export type SimpleChatRequest = z.output<typeof simpleChatRule>;

const count = z.int().min(0).max(1_000_000);

export const simpleChatEngineInputRule = z.object({
  version: z.literal(1),
  ask: z.enum(SIBBO_ASKS),
  words,
  history: z.array(z.object({ from: speaker, text: trimmedText(0, limits.historyText) })).max(limits.history),
  person: z.object({ firstName: trimmedText(0, 80).nullable() }),
  vavado: z.object({ name: trimmedText(0, 160) }),
  when: z.object({
    today: z.iso.date(inEnglish('not a calendar day')),
    timeZone: trimmedText(0, 64)
      .regex(/^[A-Za-z0-9_+\-/]*$/)
      .nullable(),
  }),
  place: z
    .object({
      kind: placeKind,
      name: trimmedText(0, 120).nullable(),
      messages: z
        .array(z.object({ who: trimmedText(0, 80), text: trimmedText(0, limits.placeText), at: time }))
        .max(limits.placeMessages),
    })
    .nullable(),
  day: z
    .object({
      ticketsOpen: count,
      ticketsAnsweredToday: count,
      callsToday: count,
      unreadChats: count,
      mentionsToday: count,
    })
    .nullable(),
});
export type SimpleChatEngineInput = z.output<typeof simpleChatEngineInputRule>;

export const simpleChatEngineReplyRule = z.object({
  version: z.literal(1),
  mood: z.enum(SIBBO_MOODS),
  text: text(0, limits.text),
  ideas: z
    .array(z.object({ title: text(0, limits.ideaTitle), detail: text(0, limits.ideaDetail) }))
    .max(limits.ideas),
  numbers: z
    .array(
      z.object({
        said: text(0, limits.said),
        working: text(0, limits.working),
        answer: text(0, limits.answer),
        ok: z.boolean(),
      }),
    )
    .max(limits.numbers),
  followUps: z.array(text(0, limits.followUp)).max(limits.followUps),
  ...answeredBy,
  engine: engineInfoRule.strip(),
});
export type SimpleChatEngineReply = z.output<typeof simpleChatEngineReplyRule>;
