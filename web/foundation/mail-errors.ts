/*
 * Turns the code of a mail error into words in the reader's language; for an unknown code one
 * function gives undefined, the other a general text.
 */
import { MAIL_ERROR_TEXTS } from '#shared/vocabulary/mail-errors.ts';
import { translate } from './words.ts';

/**
 * Own keys only: with `in`, a code such as `toString` would pass as known.
 */
const isKnown = (code: string): code is keyof typeof MAIL_ERROR_TEXTS =>
  Object.hasOwn(MAIL_ERROR_TEXTS, code);

export const knownMailErrorText = (code: string | null): string | undefined =>
  code !== null && isKnown(code) ? translate(MAIL_ERROR_TEXTS[code]) : undefined;

/** Newer servers may know more codes. */
export const mailErrorText = (code: string): string =>
  translate(MAIL_ERROR_TEXTS[isKnown(code) ? code : 'unknown']);
