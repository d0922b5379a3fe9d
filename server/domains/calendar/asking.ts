/** Requests to the provider of a calendar, in the name of the person who connected it. */
import { Refusal } from '#server/core/refusal.ts';
import { askProvider } from '#server/domains/consents/public/asking.ts';
import { accessToken, forgetTokens } from '#server/domains/consents/public/tokens.ts';
import type { CalendarProvider } from '#shared/vocabulary/calendars.ts';
import { type Calendar, noteProblem } from './connecting.ts';

/**
 * The provider's name is for messages about access, the calendar's for messages about a single
 * request.
 */
const NAMES: Record<CalendarProvider, { provider: string; calendar: string }> = {
  google: { provider: 'Google', calendar: 'Google Calendar' },
  microsoft: { provider: 'Microsoft', calendar: 'Outlook Calendar' },
};

/**
 * Returns whatever the provider answers except a 401, so callers still have to check the status,
 * as readAnswer does. A 401 leads to one more attempt; a second one, or having no token at all, is
 * noted on the calendar and ends in a 409. The request may be sent twice, so its body must be one
 * that can be read again, such as a string.
 */
export async function askCalendar(
  calendar: Calendar,
  scope: string,
  address: string,
  request: RequestInit = {},
  isSecond = false,
): Promise<Response> {
  const { consentId, provider } = calendar;
  const names = NAMES[provider];
  const answer = await accessToken(consentId, scope)
    .then((token) => {
      if (token === undefined) return undefined;
      // A copy, so that the caller's headers stay untouched and the second attempt starts from the
      // same ones.
      const headers = new Headers(request.headers);
      headers.set('authorization', `Bearer ${token}`);
      return askProvider(provider, address, { ...request, headers });
    })
    .catch((error: unknown) => {
      // Also catches failures while getting the token, so those count as unreachable and not as
      // lost consent.
      console.error(error);
      throw new Refusal(502, 'unreachable', `${names.calendar} could not be reached. Try again.`);
    });
  if (answer && answer.status !== 401) return answer;
  // Comes before the second attempt, so that it does not go out with the token that was just
  // refused.
  forgetTokens(consentId);
  // The token may have been taken back early.
  if (answer && !isSecond) return askCalendar(calendar, scope, address, request, true);
  const problem = `${names.provider} does not let Halvo Varno into your calendar any more. Connect it again.`;
  noteProblem(calendar, problem);
  throw new Refusal(409, 'connect_again', problem);
}

/**
 * Reads the body, so it can be called once per answer, and a successful answer without JSON in it
 * makes it throw. The type is taken on the caller's word; nothing checks the shape.
 */
export async function readAnswer<Answer>({ provider }: Calendar, answer: Response): Promise<Answer> {
  if (answer.ok) return (await answer.json()) as Answer;
  const { calendar } = NAMES[provider];
  console.error(`${calendar} answered ${answer.status}: ${(await answer.text()).slice(0, 500)}`);
  throw new Refusal(502, 'not_taken', `${calendar} did not take this. Try again.`);
}

/** The stand-in's own pages stand on this server. */
export const webAddress = (link = ''): string | null => (/^(?:https:\/\/|\/[^/])/.test(link) ? link : null);
