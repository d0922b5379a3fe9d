/** The passwords of accounts. Only slow hashes of them are kept. */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { leaveEverywhere } from '#server/domains/sign-in/public/leave.ts';
import { countedFor, countTry, mailAgainTo, TOO_MANY } from './guessing.ts';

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

/**
 * No password fits it. It is also compared where there is no account: that takes as long, so that nobody learns who has
 * one.
 */
export const NOBODYS = [16, 32].map((size) => Buffer.alloc(size).toString('base64url')).join('.');

/** Why a new password does not do. */
export const passwordProblem = (password: string): string | undefined =>
  password.length < SHORTEST_PASSWORD || password.length > LONGEST_PASSWORD
    ? `Choose a password of at least ${SHORTEST_PASSWORD} characters.`
    : undefined;

/** Answers who it is, or why not. `temporary`: what is stored of a password with which they only get to choose their own. */
export type Signed = { userId: string; temporary?: string; problem?: undefined } | { problem: string };

type Stored = { id: string; email: string; password: string; temporaryUntil: string | null };

export async function signInWithPassword(request: Request, typed: string, password: string): Promise<Signed> {
  const email = typed.trim().toLowerCase();
  const account = get<Stored>(
    sql`select id, lower(email) as email, password, temporaryUntil from accountPasswords join users on users.id = userId
        where lower(email) = ${email}`,
  );
  const takeBack = countTry(...countedFor(request, email, account));
  if (!takeBack) {
    return { problem: `${TOO_MANY} Or choose “Forgot your password?”: the email that you get lets you in.` };
  }
  const isRight = await fits(password.slice(0, LONGEST_PASSWORD), account?.password ?? NOBODYS);
  // Meanwhile they may have chosen another one, because somebody knows this one.
  if (!account || !isRight || !isStill(account)) {
    return { problem: 'The email address or the password is not right.' };
  }
  // Only this one does not count: or who has an account could guess at others without end.
  takeBack();
  const { id: userId, temporaryUntil } = account;
  if (temporaryUntil !== null && temporaryUntil < now()) {
    return { problem: 'This temporary password has expired. Ask whoever gave it to you for a new one.' };
  }
  return temporaryUntil === null ? { userId } : { userId, temporary: account.password };
}

const isStill = ({ id, password }: Pick<Stored, 'id' | 'password'>): boolean =>
  get(sql`select 1 from accountPasswords where userId = ${id} and password = ${password}`) !== undefined;

/** Part of a write: from now on it is the only way into the account. `stayIn`: the session in which they chose it. */
export function setPassword(userId: string, password: string, stayIn?: string): void {
  run(
    sql`insert into accountPasswords (userId, password) values (${userId}, ${password})
        on conflict do update set password = excluded.password, temporaryUntil = null`,
  );
  const person = get<{ email: string }>(sql`select lower(email) as email from users where id = ${userId}`);
  run(sql`delete from passwordLinks where email = ${person?.email}`);
  mailAgainTo(person?.email ?? '');
  leaveEverywhere(userId, stayIn);
}

type Changing = { userId: string; sessionId: string };

/** By somebody who is signed in. Answers why it did not do. */
export async function changePassword(
  { userId, sessionId }: Changing,
  before: string,
  typed: string,
): Promise<string | undefined> {
  const problem = passwordProblem(typed);
  if (problem) return problem;
  // Whoever came to an open computer guesses no longer than all others.
  const takeBack = countTry([`session ${sessionId}`, 10]);
  if (!takeBack) return TOO_MANY;
  const stored = get<{ password: string }>(
    sql`select password from accountPasswords where userId = ${userId}`,
  );
  const isRight = await fits(before.slice(0, LONGEST_PASSWORD), stored?.password ?? NOBODYS);
  if (!stored || !isRight) return 'Your current password is not right.';
  takeBack();
  const password = await hashOf(typed);
  return write(() => {
    if (!isStill({ id: userId, password: stored.password })) {
      return 'Your password has changed since. Try again.';
    }
    setPassword(userId, password, sessionId);
    return undefined;
  });
}
