/**
 * Whose an e-mail address is. It counts once it was proved: by what the server mailed there. Whoever proves one gets it, also
 * when somebody else made an account for it before. On one's own computer nobody is asked.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { onLoopback } from '#server/core/settings.ts';
import { leaveEverywhere } from '#server/domains/sign-in/public/leave.ts';
import { NOBODYS, setPassword } from './passwords.ts';
import { tellOfFirstSignIn } from './temporary-passwords.ts';

export const addressTables = {
  'whose address was proved': `
  alter table users add column addressProof text;   -- mail: by what was mailed there; earlier: at work before anybody was asked
  update users set addressProof = 'earlier' where id in (select userId from members);`,
};

export type Holder = { id: string; name: string; isProved: boolean; isUsed: boolean };

/** Whoever has an account with the address. `isUsed`: somebody worked with it, or still does. */
export function holderOf(email: string): Holder | undefined {
  const row = get<{ id: string; name: string; proof: string | null; isUsed: number }>(
    sql`select id, displayName as name, addressProof as proof,
          not exists (select 1 from accountPasswords where userId = users.id)
            or exists (select 1 from memberships where userId = users.id
              and (leftAt is null or userId not in (select userId from accountPasswords where temporaryUntil is not null)))
            as isUsed
        from users where lower(email) = ${email}`,
  );
  return row && { id: row.id, name: row.name, isProved: row.proof === 'mail', isUsed: row.isUsed === 1 };
}

/** What somebody chose for their account. `password`: its hash. */
export type Chosen = { email: string; name: string; password: string };

/**
 * Part of the write in which somebody proved the address. They get an account of their own, unless they say that the one with
 * this address is theirs (`isTheirs`). Either way nobody else has a way into it.
 */
export function settleIn({ email, name, password }: Chosen, isTheirs: boolean): string {
  const holder = holderOf(email);
  const userId = holder && isTheirs ? holder.id : randomUUID();
  if (holder && !isTheirs) takeAddressFrom(holder.id);
  if (userId !== holder?.id) insert('users', { id: userId, displayName: name, email, createdAt: now() });
  const isFirst = get(
    sql`select 1 from accountPasswords where userId = ${userId} and temporaryUntil is not null`,
  );
  setPassword(userId, password);
  if (!onLoopback()) proveAddress(userId);
  if (isFirst) tellOfFirstSignIn(userId);
  return userId;
}

/** The account keeps its name and what it made, but nobody gets into it any more. */
function takeAddressFrom(userId: string): void {
  update('users', { email: `no-address-${userId}@account.invalid`, addressProof: null }, sql`id = ${userId}`);
  run(sql`update accountPasswords set password = ${NOBODYS}, temporaryUntil = null where userId = ${userId}`);
  leaveEverywhere(userId);
}

/** Part of a write: the person brought what was mailed to their address. */
export const proveAddress = (userId: string): void =>
  void update('users', { addressProof: 'mail' }, sql`id = ${userId}`);

/** Until then they set up nothing, and reach nothing that goes by the address. */
export const isAddressProved = (userId: string): boolean =>
  onLoopback() ||
  get(sql`select 1 from users where id = ${userId} and addressProof is not null`) !== undefined;
