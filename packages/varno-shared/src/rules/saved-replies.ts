/*
 * Bounds the name and text of a saved reply by the shared limits and refuses either when blank,
 * with a variant for creating one.
 */
import { z } from 'zod';
import { SAVED_REPLY_LIMITS } from '../vocabulary/saved-replies.ts';
import { optionalAttempt, trimmedText } from './form.ts';

/** For the team's replies and a person's own. */
export const savedReplyRule = z.object({
  name: trimmedText(1, SAVED_REPLY_LIMITS.name),
  text: trimmedText(1, SAVED_REPLY_LIMITS.text),
});
/**
 * Takes the same two fields plus those of optionalAttempt, so a changed limit reaches both rules.
 */
export const newSavedReplyRule = savedReplyRule.extend(optionalAttempt);
export type SavedReplyText = z.output<typeof savedReplyRule>;
