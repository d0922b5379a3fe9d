/**
 * Passwords and codes can be guessed, but not for long: each try counts for the network from which it comes and for the account
 * that it is about. Browsers in which the person has signed in before count apart, or any stranger could lock them out: all of
 * them together, since somebody who knew an earlier password may have signed in with many.
 */
import { randomUUID } from 'node:crypto';
import { nowInMs } from '#server/core/clock.ts';
import { hashOf } from '#server/core/keys.ts';
import { callerAddress, networkOf } from '#server/core/requests/callers.ts';
import { cookie } from '#server/core/requests/cookies.ts';
import { cookieValue } from '#server/core/routes.ts';
import { keyedHash } from '#server/core/secrets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

type Counted = readonly [who: string, most: number];

export const TOO_MANY = 'Too many attempts. Wait a quarter of an hour, then try again.';

/** On one page. Nobody finds one by guessing, and counting for the network would let strangers keep an office out. */
export const MOST_CODES = 30;

const WITHIN_MS = 15 * 60_000;
const counts = new Map<string, { count: number; since: number }>();

/** Answers what takes the try back, or nothing when there were too many. It counts while it is tried: they may come at once. */
export function countTry(...counted: readonly Counted[]): (() => void) | undefined {
  // Those that began first stand first.
  for (const [who, { since }] of counts) {
    if (since > nowInMs() - WITHIN_MS) break;
    counts.delete(who);
  }
  if (counted.some(([who, most]) => (counts.get(who)?.count ?? 0) >= most)) return undefined;
  const rows = counted.map(([who]) => {
    const row = counts.get(who) ?? { count: 0, since: nowInMs() };
    counts.set(who, row);
    row.count += 1;
    return row;
  });
  return () => {
    for (const row of rows) row.count -= 1;
  };
}

/** What was asked for turned out to be somebody's right: a whole office may do so on one morning. */
export function uncount([who]: Counted): void {
  const row = counts.get(who);
  if (row) row.count -= 1;
}

export const networkFor = (request: Request, what: 'guess' | 'mail' = 'guess'): Counted => [
  `${what} from ${networkOf(callerAddress(request) ?? '')}`,
  30,
];

/** Of so many e-mails to one address only the first ones are sent. */
export const mailsTo = (email: string, kind: 'code' | 'link'): Counted => [`${kind} to ${email}`, 3];

/** What was mailed there works no more, so the next ones are sent again, whoever had asked for the others. */
export function mailAgainTo(email: string): void {
  for (const kind of ['code', 'link'] as const) counts.delete(mailsTo(email, kind)[0]);
}

type Person = { id: string; email: string };

/** For what somebody types about an account. `person`: whose it is, where there is one. */
export function countedFor(request: Request, email: string, person: Person | undefined): readonly Counted[] {
  return isKnownBrowser(request, email, person)
    ? [[`known browsers of ${email}`, 30]]
    : [networkFor(request), [`account ${email}`, 10]];
}

/** One for each person who signs in there. Its name tells nobody who they are. */
const cookieOf = (email: string) => `halvo_account_${keyedHash(`browser of ${email}`).slice(0, 16)}`;
const signed = (browser: string, userId = '') => keyedHash(`browser ${browser} of ${userId}`);

export function knownFromNowOn({ id, email }: Person): string {
  const browser = randomUUID();
  return cookie(
    cookieOf(email),
    `${browser}.${signed(browser, id)}`,
    '/halvo-account',
    (400 * DAY_MS) / 1000,
  );
}

export function isKnownBrowser(request: Request, email: string, person: Person | undefined): boolean {
  const [browser = '', signature = ''] = (cookieValue(request, cookieOf(email)) ?? '').split('.');
  // Their hashes are compared: how long that takes tells nothing of the signature.
  return hashOf(signature) === hashOf(signed(browser, person?.id));
}
