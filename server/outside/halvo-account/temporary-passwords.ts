/**
 * Accounts for people whom a colleague adds without an e-mail. The colleague hands them a password that works once: they
 * choose their own with it. An account that somebody uses already never gets one, or others could get into it.
 */

import { randomInt, randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { tidyName } from './names.ts';
import { fits, hashOf, LONGEST_PASSWORD, passwordProblem } from './passwords.ts';

const SHORTEST_TEMPORARY = 12;
const LASTS_MS = 7 * DAY_MS;

type TemporaryPassword = { temporaryPassword: string; temporaryPasswordExpiresAt: string };

export const accountInUse = () =>
  new Refusal(
    409,
    'account_in_use',
    'Somebody uses a Halvo Account with this address already. Send them an invitation instead.',
    ['email'],
  );

/**
 * Makes the account, or gives it a new password while nobody has used it. `then` is part of the write that does so. Without
 * a password of the colleague's own, a strong one is made that can be told by phone.
 */
export async function giveTemporaryPassword<Result>(
  person: { name: string; email: string },
  typed: string,
  then: (userId: string) => Result extends PromiseLike<unknown> ? never : Result,
): Promise<Result & TemporaryPassword> {
  const name = tidyName(person.name);
  if (!name) throw new Refusal(422, 'invalid', 'Enter their name.', ['displayName']);
  const temporaryPassword = typed || sayablePassword();
  if (temporaryPassword.length < SHORTEST_TEMPORARY || temporaryPassword.length > LONGEST_PASSWORD) {
    throw new Refusal(422, 'invalid', `Use at least ${SHORTEST_TEMPORARY} characters for the password.`, [
      'temporaryPassword',
    ]);
  }
  const password = await hashOf(temporaryPassword);
  const temporaryUntil = fromNow(LASTS_MS);
  const result = write(() => {
    const known = get<{ id: string; isUnused: number }>(
      sql`select id, exists (select 1 from accountPasswords where userId = users.id and temporaryUntil is not null) as isUnused
          from users where lower(email) = ${person.email}`,
    );
    if (known && !known.isUnused) throw accountInUse();
    const userId = known?.id ?? randomUUID();
    if (known) {
      update('users', { displayName: name }, sql`id = ${userId}`);
      update('accountPasswords', { password, temporaryUntil }, sql`userId = ${userId}`);
    } else {
      insert('users', { id: userId, displayName: name, email: person.email, createdAt: now() });
      insert('accountPasswords', { userId, password, temporaryUntil });
    }
    return then(userId);
  });
  return { ...result, temporaryPassword, temporaryPasswordExpiresAt: temporaryUntil };
}

/** Without letters and digits that sound or look like others. */
const SAYABLE = 'abcdefghjkmnpqrstuvwxyz23456789';

const sayablePassword = (): string =>
  Array.from({ length: 4 }, () =>
    Array.from({ length: 4 }, () => SAYABLE[randomInt(SAYABLE.length)]).join(''),
  ).join('-');

/** Those of the people who have not signed in since a colleague added them. `expired`: they cannot any more. */
export function waitingForFirstSignIn(userIds: readonly string[]): Map<string, { expired: boolean }> {
  const rows = all<{ userId: string; temporaryUntil: string }>(
    sql`select userId, temporaryUntil from accountPasswords
        where userId in ${anyOf(userIds)} and temporaryUntil is not null`,
  );
  return new Map(rows.map(({ userId, temporaryUntil }) => [userId, { expired: temporaryUntil < now() }]));
}

const listeners = new Set<(userId: string) => void>();

/** Part of the write in which somebody chooses a password of their own: from then on the account is theirs. */
export const atFirstSignIn = (listener: (userId: string) => void): void => void listeners.add(listener);

export function tellOfFirstSignIn(userId: string): void {
  for (const listener of listeners) listener(userId);
}

/** Answers why it did not do. `temporary`: the password with which they came, as it is stored. */
export async function chooseOwnPassword(
  { userId, temporary }: { userId: string; temporary: string },
  typed: string,
): Promise<string | undefined> {
  const problem = passwordProblem(typed);
  if (problem) return problem;
  if (await fits(typed, temporary)) {
    return 'That is the password you were given. Choose another one.';
  }
  const password = await hashOf(typed);
  return write(() => {
    const isTheirs = run(
      sql`update accountPasswords set password = ${password}, temporaryUntil = null
          where userId = ${userId} and password = ${temporary} and temporaryUntil is not null`,
    );
    // Meanwhile a colleague made a new one, since this one may be in the wrong hands, or another page was quicker.
    if (!isTheirs) return 'Your password has changed since. Sign in once more.';
    tellOfFirstSignIn(userId);
    return undefined;
  });
}
