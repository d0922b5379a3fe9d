/*
 * Rules for offering quick replies, recording what became of them, and exchanging phrases with the
 * AI engine. The object shapes check each field by itself, and the refinements after them check
 * what depends on several fields. Those report under the path of the field at fault, so a failure
 * can be traced to it.
 */
import { z } from 'zod';
import { QUICK_REPLY_KINDS, QUICK_REPLY_PLACES, TEXT_CHANGES } from '../vocabulary/quick-replies.ts';
import { inEnglish } from '../words.ts';
import { answeredBy } from './engine.ts';
import { id, text, trimmedText } from './form.ts';

export const quickReplyQuery = z.discriminatedUnion('place', [
  z.object({ place: z.literal('chat'), message: id }),
  z.object({ place: z.literal('ticket'), ticket: id }),
]);

const slot = z.object({ kind: z.enum(QUICK_REPLY_KINDS), ref: text(0, 80) });

/** What became of one set of offers. */
export const quickReplyOutcomeRule = z
  .object({
    place: z.enum(QUICK_REPLY_PLACES),
    /** The offers in the order shown. */
    slots: z.array(slot).min(1).max(3),
    /** The index of the slot used. */
    took: z.int().min(0).max(2).nullable().default(null),
    how: z.enum(TEXT_CHANGES).nullable().default(null),
    ended: z.enum(['used', 'ignored', 'dismissed']),
  })
  .superRefine(({ slots, took, how, ended }, context) => {
    const report = (path: 'took' | 'how', message: string) =>
      context.addIssue({ code: 'custom', path: [path], message });
    // Undefined both when nothing was taken and when the index is past the end, as with `took` 2
    // and two slots; the checks below tell the two apart by `took` itself.
    const taken = took === null ? undefined : slots[took];
    const takenText = taken && taken.kind !== 'reaction' && taken.kind !== 'gif';

    // Two booleans are compared, so both mismatches are caught: used without a slot, and a slot
    // without used. The chain stops at the first problem, so an outcome gets one message from here
    // at most. `how` may stay null even for a text slot.
    if ((took !== null) !== (ended === 'used')) report('took', inEnglish('took goes with used'));
    else if (took !== null && !taken) report('took', inEnglish('no such slot'));
    else if (how !== null && !takenText) report('how', inEnglish('how is for a text slot used'));
  });
export type QuickReplyOutcome = z.output<typeof quickReplyOutcomeRule>;

/** Whether to keep a phrase that the person often sends. */
export const savePhraseRule = z.object({ phrase: id, answer: z.enum(['save', 'no']) });

/**
 * Compared with undefined, not by truth, so that `strip: false` counts as a change; an empty
 * object is refused.
 */
export const quickReplyPrefsRule = z
  .object({ strip: z.boolean().optional(), usual: z.enum(['yes', 'no']).optional() })
  .refine(({ strip, usual }) => strip !== undefined || usual !== undefined, inEnglish('Nothing to change.'));

export const quickReplyOfferRule = z.object({ answer: z.enum(['yes', 'not_now', 'never']) });

const message = trimmedText(1, 1000);

/** What the AI engine is given to write phrases. */
export const phraseTaskRule = z
  .object({
    version: z.literal(1),
    place: z.enum(QUICK_REPLY_PLACES),
    message: z.object({ text: message }),
    before: z.array(z.object({ from: z.enum(['me', 'teammate', 'customer']), text: message })).max(2),
    /** The person's own earlier replies, whose manner the phrases follow. */
    mine: z.array(trimmedText(1, 600)).min(1).max(8),
    names: z.array(trimmedText(1, 60)).max(12),
    avoid: z.array(trimmedText(1, 300)).max(3),
    count: z.int().min(1).max(2),
  })
  .superRefine(({ place, before, mine }, context) => {
    // Tickets keep the general limits; what follows is for team chat alone. Its two checks are
    // independent, so one task can fail both.
    if (place !== 'chat') return;
    const report = (path: 'before' | 'mine', problem: string) =>
      context.addIssue({ code: 'custom', path: [path], message: problem });
    if (before.some(({ from }) => from === 'customer')) {
      report('before', inEnglish('no customer in team chat'));
    }
    // Stricter than the 600 of the field itself: a reply of 301 characters passes for a ticket and
    // fails here.
    if (mine.some((reply) => reply.length > 300)) {
      report('mine', inEnglish('at most 300 characters each in team chat'));
    }
  });
export type PhraseTask = z.output<typeof phraseTaskRule>;

/**
 * Up to two replies, as a task can ask for two at most. The number is not compared with the task's
 * `count`, and a reply may be empty.
 */
export const phraseAnswerRule = z.looseObject({
  version: z.literal(1),
  id,
  replies: z.array(text(0, 1000)).max(2),
  ...answeredBy,
});
