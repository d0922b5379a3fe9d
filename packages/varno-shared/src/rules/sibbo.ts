/**
 * What people ask Sibbo. Beside it: what Sibbo looks up (`sibbo-lookups.ts`) and proposes (`sibbo-actions.ts`), and how the AI engine
 * is asked (`sibbo-engine.ts`).
 */
import { z } from 'zod';
import {
  AGENT_ASKS,
  DICTATE_TARGETS,
  SIBBO_ASK_LIMITS as limits,
  MEMORY_KINDS,
  SIBBO_ASKS,
  SIBBO_MOODS,
} from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { answeredBy, engineInfoRule } from './engine.ts';
import { id, looseClientKey, text, time, trimmedText } from './form.ts';
import { memoryAbout, memoryText } from './sibbo-actions.ts';

const words = trimmedText(0, limits.words);
const speaker = z.enum(['person', 'sibbo']);
const placeKind = z.enum(['channel', 'chat']);

const asked = {
  words: words.default(''),
  history: z
    .array(z.object({ from: speaker, text: text(0, limits.historyText) }))
    .max(limits.history)
    .default([]),
  /** The conversation that the person asks from. */
  place: z.object({ kind: placeKind, id }).nullable().default(null),
};

/** The chat that a question goes on with. Its id is the page's own. */
export const sibboChatQuery = z.object({ chat: id.optional() });

const focus = z.object({
  /** The ticket that is open, or that the ask is about. */
  ticketId: id.nullable().default(null),
  dictate: z.enum(DICTATE_TARGETS).nullable().default(null),
});

export const sibboChatRule = z
  .object({
    ask: z.enum(AGENT_ASKS),
    ...asked,
    focus: focus.default({ ticketId: null, dictate: null }),
    /** Cards that the page can show beyond the usual ones. */
    draws: z.array(z.literal('board.make')).max(8).optional(),
    /** The person typed or spoke these words. Only such words are worth remembering: what stands on a button may be a stranger's. */
    typed: z.boolean().default(false),
    /** The card whose words are to be written anew, such as shorter. The new one takes its place. */
    insteadOf: id.nullable().default(null),
    /** The same with every attempt, so that a lost answer is there when the page asks again. */
    clientKey: looseClientKey.optional(),
  })
  .check(({ value: { ask, words: said, focus: about }, issues }) => {
    const missing = (path: string[], message: string) =>
      issues.push({ code: 'custom', path, message, input: said });
    if ((ask === 'chat' || ask === 'dictate') && said === '')
      missing(['words'], inEnglish('Say something to Sibbo.'));
    if (ask === 'reply' && about.ticketId === null)
      missing(['focus', 'ticketId'], inEnglish('Choose a ticket.'));
    if (ask === 'dictate' && about.dictate === null)
      missing(['focus', 'dictate'], inEnglish('Choose what this becomes.'));
  });
export type SibboChatRequest = z.output<typeof sibboChatRule>;

/** Keeps in mind again what the person had Sibbo forget. */
export const restoreNoticedRule = z.object({
  about: memoryAbout,
  memoryKind: z.enum(MEMORY_KINDS),
  text: memoryText,
});
export type RestoreNoticed = z.output<typeof restoreNoticedRule>;

export const simpleChatRule = z
  .object({ ask: z.enum(SIBBO_ASKS), ...asked })
  .refine((chat) => chat.ask !== 'chat' || chat.words !== '', {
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
