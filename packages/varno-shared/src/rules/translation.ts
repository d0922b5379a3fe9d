/*
 * Checks two requests for translation: a batch of one or more chat and email items named by kind
 * and id, and one draft text. Each asks for a single target language out of LANGUAGES.
 */
import { z } from 'zod';
import { LANGUAGES } from '../languages.ts';
import { TICKET_LIMITS } from '../vocabulary/tickets.ts';
import { TRANSLATION_BATCH } from '../vocabulary/translation.ts';
import { id, trimmedText } from './form.ts';

const target = z.enum(LANGUAGES);

export const translationsRule = z.object({
  target,
  items: z
    .array(z.object({ kind: z.enum(['chat', 'email']), id }))
    .min(1)
    .max(TRANSLATION_BATCH),
});
export type TranslationsAsked = z.output<typeof translationsRule>;

/** A reply, in the customer's language. */
export const draftTranslationRule = z.object({ text: trimmedText(1, TICKET_LIMITS.reply), target });
