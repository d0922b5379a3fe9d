/** For e-mails that something else has made ready: they have waited already. */
export { type EmailExtras, sendAtOnce } from '../waiting.ts';
