/** Accounts that people make themselves. Their passwords are only kept as slow hashes. */
import { randomBytes, randomUUID, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { networkOf } from '#server/core/requests/callers.ts';
import { emailAddress } from '#shared/rules/form.ts';

export const SHORTEST_PASSWORD = 8;
export const LONGEST_PASSWORD = 200;

const derive = promisify<string, Buffer, number, object, Buffer>(scrypt);
/** Some 60 ms and 32 MB for each guess. */
const COST = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };

export async function hashOf(password: string, salt = randomBytes(16)): Promise<string> {
  const hash = await derive(password.normalize('NFKC'), salt, 32, COST);
  return `${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

export async function fits(password: string, stored: string): Promise<boolean> {
  const salt = Buffer.from(stored.split('.')[0] ?? '', 'base64url');
  return timingSafeEqual(Buffer.from(await hashOf(password, salt)), Buffer.from(stored));
}

/** Answers who it is, or why not. `temporary`: what is stored of a password with which they only get to choose their own. */
export type Signed = { userId: string; temporary?: string; problem?: undefined } | { problem: string };

const TRIES = 30;
const TRIES_MS = 15 * 60_000;
const TOO_MANY = { problem: 'Too many attempts. Wait a quarter of an hour, then try again.' };
/** Of each network: nobody guesses for long, or keeps the server busy with it. */
const tries = new Map<string, { count: number; since: number }>();

export function mayTry(caller: string): boolean {
  for (const [key, { since }] of tries) if (since < nowInMs() - TRIES_MS) tries.delete(key);
  return countTry(caller, 1) <= TRIES;
}

function countTry(caller: string, change: 1 | -1): number {
  const network = networkOf(caller);
  const { count, since } = tries.get(network) ?? { count: 0, since: nowInMs() };
  tries.set(network, { count: count + change, since });
  return count + change;
}

/** What is compared where there is no account: it takes as long, so that nobody learns who has one. */
const NOBODYS = [16, 32].map((size) => Buffer.alloc(size).toString('base64url')).join('.');

export async function signInWithPassword(caller: string, typed: string, password: string): Promise<Signed> {
  const email = typed.trim().toLowerCase();
  if (!mayTry(caller)) return TOO_MANY;
  const account = get<{ userId: string; password: string; temporaryUntil: string | null }>(
    sql`select userId, password, temporaryUntil from accountPasswords join users on users.id = userId
        where lower(email) = ${email}`,
  );
  const isRight = await fits(password.slice(0, LONGEST_PASSWORD), account?.password ?? NOBODYS);
  if (!account || !isRight) return { problem: 'The email address or the password is not right.' };
  // Only this one does not count: or who has an account could guess at others without end.
  countTry(caller, -1);
  const { userId, temporaryUntil } = account;
  if (temporaryUntil !== null && temporaryUntil < now()) {
    return { problem: 'This temporary password has expired. Ask whoever gave it to you for a new one.' };
  }
  return temporaryUntil === null ? { userId } : { userId, temporary: account.password };
}

/** Marks that turn the direction of writing would turn the words around the name too. */
export const tidyName = (typed: string): string =>
  typed
    .replace(/[\u202A-\u202E\u2066-\u2069]/g, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim()
    .slice(0, 80)
    .toWellFormed();

/**
 * An address is proved by the link that an invitation brings to it. Until its account is in a team, whoever makes it anew
 * takes it over: nobody keeps somebody else's address for themselves.
 */
export async function makeAccount(
  caller: string,
  typedName: string,
  typed: string,
  password: string,
): Promise<Signed> {
  const name = tidyName(typedName);
  const address = emailAddress.safeParse(typed);
  if (name === '') return { problem: 'Enter your name.' };
  if (!address.success) return { problem: 'Enter an email address, like name@example.com.' };
  if (password.length < SHORTEST_PASSWORD || password.length > LONGEST_PASSWORD) {
    return { problem: `Choose a password of at least ${SHORTEST_PASSWORD} characters.` };
  }
  const email = address.data;
  if (!mayTry(caller)) return TOO_MANY;
  const hash = await hashOf(password);
  return write((): Signed => {
    const known = get<{ id: string; isFree: number }>(
      sql`select id, exists (select 1 from accountPasswords where userId = users.id)
            and not exists (select 1 from memberships where userId = users.id
              and (leftAt is null or userId not in (select userId from accountPasswords where temporaryUntil is not null)))
            as isFree
          from users where lower(email) = ${email}`,
    );
    if (known && !known.isFree) return { problem: 'There is an account with this address. Sign in with it.' };
    const userId = known?.id ?? randomUUID();
    if (known) {
      const sessions = all<{ id: string }>(sql`select id from sessions where userId = ${userId}`);
      run(sql`delete from sessions where userId = ${userId}`);
      whenWritten(() => sessions.forEach(({ id }) => closeStreamsOf(id)));
      update('users', { displayName: name }, sql`id = ${userId}`);
      update('accountPasswords', { password: hash, temporaryUntil: null }, sql`userId = ${userId}`);
    } else {
      insert('users', { id: userId, displayName: name, email, createdAt: now() });
      insert('accountPasswords', { userId, password: hash });
    }
    return { userId };
  });
}
