/** What the AI engine gets to know with every question to Sibbo, and what every answer has: in the simple chat as in the other. */
import { z } from 'zod';
import { SIBBO_ASK_LIMITS as limits, SIBBO_MOODS } from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { text, time, trimmedText } from './form.ts';

export const speaker = z.enum(['person', 'sibbo']);
export const placeKind = z.enum(['channel', 'chat']);
/** A day that there is. */
export const calendarDay = z.iso.date(inEnglish('not a calendar day'));
export const timeZoneName = trimmedText(0, 64).regex(/^[A-Za-z0-9_+\-/]*$/);
export const count = z.int().min(0).max(1_000_000);

export const questionFields = {
  words: trimmedText(0, limits.words),
  history: z.array(z.object({ from: speaker, text: trimmedText(0, limits.historyText) })).max(limits.history),
  vavado: z.object({ name: trimmedText(0, 160) }),
  /** The conversation that the person asks from. */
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
};

export const answerFields = {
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
};
