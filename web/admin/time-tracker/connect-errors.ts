/*
 * Holds the sentence shown for each way that connecting Halvo Time can fail, and the guard that
 * narrows an unchecked string to one of those codes before the sentence is looked up.
 */
import { type TimeConnectError, timeConnectErrorCodes } from '#shared/vocabulary/time-tracker.ts';
import { inEnglish } from '#shared/words.ts';

/** Why connecting Halvo Time came to nothing, by the code that comes back. */
export const timeConnectErrorTexts: Record<TimeConnectError, string> = {
  denied: inEnglish('Halvo Time was not connected: Allow was not pressed on Halvo Time’s page.'),
  expired: inEnglish(
    'That took too long, or it was started in another browser or by someone else. Start again here.',
  ),
  invalid_code: inEnglish('Halvo Time did not accept the connection. Start again here.'),
  unreachable: inEnglish('Halvo Time did not answer. Try again in a moment.'),
  not_allowed: inEnglish('Only an Owner or Administrator can connect Halvo Time.'),
  signed_out: inEnglish('You were signed out. Sign in and connect again.'),
};

/**
 * The list is widened so that includes takes any string or null. An absent code (null) or an
 * unlisted one gives false.
 */
export const isTimeConnectError = (code: string | null): code is TimeConnectError =>
  (timeConnectErrorCodes as readonly (string | null)[]).includes(code);
