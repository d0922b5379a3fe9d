/*
 * Checks a guest's e-mail address with 1 to 100 channel ids, filling in `from_now` where no
 * history is given, and an invitation's token.
 */
import { z } from 'zod';
import { MEMBER_HISTORIES } from '../vocabulary/chat.ts';
import { emailAddress, id, text } from './form.ts';

export const newGuestRule = z.object({
  email: emailAddress,
  channelIds: z.array(id).min(1).max(100),
  history: z.enum(MEMBER_HISTORIES).default('from_now'),
});
export type NewGuest = z.output<typeof newGuestRule>;

/** What stands in an invitation's link. */
export const invitationTokenRule = z.object({ token: text(1, 200) });
