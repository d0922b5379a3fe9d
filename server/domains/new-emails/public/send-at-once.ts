/** For e-mails that something else has made ready: they have waited already. */
export { sendAtOnce } from '../waiting.ts';
