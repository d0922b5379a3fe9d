/** What people change of Sibbo's memory: what it knows about themselves, and about clients, which the CRM keeps. */
import { z } from 'zod';
import { hasEmailAddress } from '../texts/has-email-address.ts';
import { sibboMemoryLimits as limits, MEMORY_KINDS } from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { id, text, trimmedText } from './form.ts';
import { memoryAbout } from './sibbo-actions.ts';

const NO_ADDRESSES = inEnglish('Leave email addresses out. Sibbo does not keep them in its memory.');
const withoutAddress = (words: string): boolean => !hasEmailAddress(words);

export const ownMemoryRule = z.object({
  text: z
    .string()
    .trim()
    .refine((words) => words !== '', inEnglish('Write what Sibbo should remember.'))
    .refine((words) => words.length <= limits.memoryText, inEnglish('Keep it to 300 characters.'))
    .refine(withoutAddress, NO_ADDRESSES),
});

/** Keeps in mind again what the person had Sibbo forget. */
export const restoreNoticedRule = z.object({
  about: memoryAbout,
  memoryKind: z.enum(MEMORY_KINDS),
  text: trimmedText(1, limits.memoryText).refine(withoutAddress, NO_ADDRESSES),
});
export type RestoreNoticed = z.output<typeof restoreNoticedRule>;

/** A page of what Sibbo remembers about clients: of all, or of one; with these words. */
export const clientMemoriesQuery = z.object({
  client: id.optional(),
  q: trimmedText(0, 120).optional(),
  cursor: text(0, 300).optional(),
});
export type ClientMemoriesQuery = z.output<typeof clientMemoriesQuery>;

export const clientMemoryText = trimmedText(1, limits.memoryText).refine(
  withoutAddress,
  inEnglish('Leave email addresses out of a memory.'),
);

export const clientMemoryChangeRule = z
  .object({
    text: clientMemoryText.optional(),
    pinned: z.boolean().optional(),
    status: z.enum(['open', 'sorted']).optional(),
  })
  .refine((change) => Object.keys(change).length > 0, inEnglish('Say what to change.'));
export type ClientMemoryChange = z.output<typeof clientMemoryChangeRule>;
