import type { MailError } from '../records/messages.ts';
import { type Word, wordKey } from '../words.ts';

/** What went wrong with a mailbox or with an e-mail on its way out, by the server's code. */
export const MAIL_ERROR_TEXTS = {
  auth_failed: wordKey('The mail server refused the user name or password.'),
  connection_failed: wordKey('Could not reach the mail server.'),
  tls_failed: wordKey('The secure connection to the mail server failed.'),
  timeout: wordKey('The mail server took too long to answer.'),
  rejected: wordKey('The mail server refused the message.'),
  private_address: wordKey('That mail server is on a private network address.'),
  mailbox_missing: wordKey('The mail server has no inbox for this account.'),
  reconnect_needed: wordKey('The connection to this mailbox was cancelled or has run out.'),
  ingest_failed: wordKey(
    'An email could not be saved. Halvo Varno tries it again at the next check; nothing after it is skipped.',
  ),
  ticket_deleted: wordKey(
    'The ticket was deleted before this could be sent. Try again if it should still go.',
  ),
  no_address: wordKey('The ticket was marked as spam before this could be sent.'),
  mailbox_removed: wordKey('The mailbox was removed before this could be sent.'),
  no_server: wordKey('The mailbox has no outgoing mail server, so this could not be sent.'),
  author_left: wordKey('The person who wrote this left the vavado before it was sent.'),
  author_may_not: wordKey('The person who wrote this may not answer here any more.'),
  files_missing: wordKey(
    'A file on this reply was removed before it was sent. Attach it again in a new reply.',
  ),
  reconnect_to_send: wordKey('Reconnect this mailbox to keep sending.'),
  too_big: wordKey('The email is too big for this mailbox.'),
  interrupted: wordKey(
    'Halvo Varno stopped while this was being sent, so it may have arrived. Try again if it has not.',
  ),
  unknown: wordKey('Something went wrong with the mail server.'),
} as const satisfies Record<MailError, Word>;
