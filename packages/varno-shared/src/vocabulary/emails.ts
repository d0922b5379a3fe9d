/** New e-mail and the addresses it goes to. */

/** Texts in characters; `recipients` is for each of To, Cc and Bcc. */
export const EMAIL_LIMITS = {
  recipients: 10,
  subject: 300,
  text: 50_000,
  passwordLeast: 8,
  passwordMost: 72,
} as const;

/** How long an e-mail behind a password can be read. */
export const LOCKED_EMAIL_DAYS = [7, 30] as const;

const noReplyPattern =
  /^(no-?reply|do-?not-?reply|donotreply|mailer-daemon|postmaster|bounces?)([+._-][^@]*)?@/i;

/** Nobody reads what is sent to such an address. */
export function isNoReplyAddress(address: string): boolean {
  return noReplyPattern.test(address.trim());
}

/** The whole e-mail that a customer gets when somebody reacts to theirs. English, whatever the team speaks. */
export const reactionSentence = (name: string, emoji: string): string =>
  `${name} reacted ${emoji} to your email.`;

const PDF_NAME_MAX = 80;

/** What the PDF of an e-mail is called, on every system. */
export function pdfFileName(subject: string | null): string {
  const name = (subject ?? '')
    .replace(/[\p{Cc}"\\/:*?<>|]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, PDF_NAME_MAX)
    .toWellFormed();
  return `${name || 'Email'}.pdf`;
}
