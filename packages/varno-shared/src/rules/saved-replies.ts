import { z } from 'zod';
import { SAVED_REPLY_LIMITS } from '../vocabulary/saved-replies.ts';
import { trimmedText } from './form.ts';

/** For the team's replies and a person's own, new ones and changes. */
export const savedReplyRule = z.object({
  name: trimmedText(1, SAVED_REPLY_LIMITS.name),
  text: trimmedText(1, SAVED_REPLY_LIMITS.text),
});
export type SavedReplyText = z.output<typeof savedReplyRule>;
