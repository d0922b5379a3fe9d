/*
 * Turns the code of a failed connection into a sentence for the person. The table holds word keys,
 * and connectErrorText translates the one it picks only when called. A code that is not in the
 * table gets the general sentence, so a caller may pass any string.
 */
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * Shared by provider_error and by codes that are not in the table, so both read the same. It must
 * stand above the table, which uses it while the module loads.
 */
const SOMETHING_ELSE = wordKey('Something went wrong on the sign-in page. Please try again.');

/** Why a mailbox was not connected, by the code with which the mailboxes page opens. */
export const connectErrorTexts = {
  denied: wordKey('The connection was cancelled on the sign-in page. Nothing was added.'),
  admin_approval: wordKey(
    'Your Microsoft administrator needs to approve Halvo Varno for your organization first. Ask them to sign in with Connect Microsoft, or to approve it in the Microsoft Entra admin center.',
  ),
  expired: wordKey('That sign-in took too long or was already used. Please try again.'),
  wrong_person: wordKey(
    'That sign-in was started by someone else or in another organization. Please try again from here.',
  ),
  signed_out: wordKey('You were signed out of Halvo Varno during the connection. Sign in and try again.'),
  not_set_up: wordKey('This connection is not set up on Halvo Varno yet.'),
  exchange_failed: wordKey('The provider did not accept the sign-in. Please try again.'),
  no_email: wordKey('The provider did not tell us the account’s email address.'),
  no_refresh: wordKey(
    'The provider did not allow Halvo Varno to stay connected. Remove Halvo Varno from the account’s connected apps and try again.',
  ),
  wrong_account: wordKey(
    'You signed in with a different account from the mailbox being reconnected. Sign in with that mailbox’s address.',
  ),
  already_mailbox: wordKey(
    'That address is already a mailbox here, set up another way. Remove it first to connect it in one click.',
  ),
  too_many: wordKey('You have added as many mailboxes as you may. Remove one of yours first.'),
  imap_off: wordKey(
    'The account allowed Halvo Varno, but its mailbox has IMAP switched off. In Google Workspace or Microsoft 365, an administrator can switch IMAP on for this mailbox.',
  ),
  connection_failed: wordKey('We could not reach the provider. Please try again in a minute.'),
  provider_error: SOMETHING_ELSE,
} as const satisfies Record<string, Word>;

/**
 * Looks at the table's own keys only. With the in operator, a code such as 'toString' would count
 * as known through the prototype, and translate would be given a function instead of a word. The
 * return type lets the caller index the table without a cast.
 */
const isKnown = (code: string): code is keyof typeof connectErrorTexts =>
  Object.hasOwn(connectErrorTexts, code);

/**
 * For example, 'expired' gives the sentence about a sign-in that took too long, while
 * 'something_new' falls back to the general one.
 */
export const connectErrorText = (code: string): string =>
  translate(isKnown(code) ? connectErrorTexts[code] : SOMETHING_ELSE);
