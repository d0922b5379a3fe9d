import { z } from 'zod';
import { EMAIL_LIMITS, LOCKED_EMAIL_DAYS } from '../vocabulary/emails.ts';
import { PRIORITIES } from '../vocabulary/tickets.ts';
import { emailAddress, fileIds, id, looseClientKey, text, time, trimmedText, utcTime } from './form.ts';

const recipients = z.array(emailAddress).max(EMAIL_LIMITS.recipients);
const priority = z.enum(PRIORITIES).default('normal');

const lockedDays = z.literal(LOCKED_EMAIL_DAYS);

/** When the draft that the person goes on with was saved last. */
const seen = utcTime;

export const newEmailRule = z.object({
  mailboxId: id,
  to: recipients.min(1),
  cc: recipients.default([]),
  bcc: recipients.default([]),
  subject: trimmedText(1, EMAIL_LIMITS.subject),
  text: trimmedText(1, EMAIL_LIMITS.text),
  fileIds: fileIds.default([]),
  priority,
  crmClientId: id.nullable().default(null),
  /** Read behind a password, for so many days. */
  locked: z
    .object({
      password: text(EMAIL_LIMITS.passwordLeast, EMAIL_LIMITS.passwordMost),
      days: lockedDays,
    })
    .nullable()
    .default(null),
  /** The same with every attempt. While the e-mail waits, a later one takes the place of the first. */
  clientKey: looseClientKey,
  sendAt: time.optional(),
  /** The saved draft that it was, which goes with it. */
  draft: z.object({ id, seen: seen.nullable() }).optional(),
});
export type NewEmail = z.output<typeof newEmailRule>;

export const emailAttemptQuery = z.object({ clientKey: looseClientKey });

/** An e-mail that the CRM prepared goes at once. */
export const sendCrmEmailRule = newEmailRule.omit({ sendAt: true });

/** Kept as it was typed, spaces included. */
export const emailDraftRule = z.object({
  mailboxId: id.nullable(),
  to: recipients,
  cc: recipients,
  bcc: recipients,
  subject: trimmedText(0, EMAIL_LIMITS.subject),
  text: text(0, EMAIL_LIMITS.text),
  priority,
  client: z.object({ id, name: trimmedText(1, 160), url: text(0, 500).nullable() }).nullable(),
  /** It is to be read behind a password, which nobody keeps: whoever sends it chooses another. */
  locked: z.object({ days: lockedDays }).nullable().default(null),
  /** Null for a new draft. Without it, whatever is there is written over. */
  seen: seen.nullable().optional(),
});
export type EmailDraftChange = z.output<typeof emailDraftRule>;

export const customerSuggestQuery = z.object({ q: trimmedText(2, 120) });

export const suggestSubjectRule = z.object({ text: trimmedText(1, EMAIL_LIMITS.text) });

/** What the customer types to read a protected e-mail. */
export const unlockRule = z.object({ password: text(1, EMAIL_LIMITS.passwordMost) });
