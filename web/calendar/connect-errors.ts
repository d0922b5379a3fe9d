/*
 * Turns the code of a failed connection into a sentence for the person. A provider's own wording
 * comes first, then the general one.
 */
import type { CalendarConnectError } from '#shared/records/calendars.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/** Why connecting a calendar came to nothing, by the code that comes back. */
const calendarConnectErrors: Record<CalendarConnectError, Word> = {
  denied: wordKey('Google Calendar was not connected: permission was not given on Google’s page.'),
  expired: wordKey('That took too long. Try connecting again.'),
  wrong_person: wordKey(
    'That connection was started by someone else, or in another organization. Start it again here.',
  ),
  exchange_failed: wordKey('Google did not finish the connection. Try again.'),
  no_calendar: wordKey(
    'Tick the box that lets Halvo Varno see and edit your calendar events, then try again.',
  ),
  signed_out: wordKey('You were signed out. Sign in and connect again.'),
};

/** The same where it was Microsoft. */
const outlookConnectErrors: Partial<Record<CalendarConnectError, Word>> = {
  denied: wordKey('Outlook Calendar was not connected: permission was not given on Microsoft’s page.'),
  exchange_failed: wordKey('Microsoft did not finish the connection. Try again.'),
};

/** `provider`: as the server told it, or nothing. */
export function connectErrorText(code: string, provider?: string | null): string {
  // Any text may come in. Object.hasOwn keeps inherited names such as "constructor" from passing
  // as codes; what is unknown is told as "exchange_failed".
  const known = Object.hasOwn(calendarConnectErrors, code)
    ? (code as CalendarConnectError)
    : 'exchange_failed';
  // For Microsoft, "denied" has its own sentence, while "expired" finds none here and takes the
  // general one.
  const own = provider === 'microsoft' ? outlookConnectErrors[known] : undefined;
  return translate(own ?? calendarConnectErrors[known]);
}
