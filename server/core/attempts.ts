/** What somebody makes has the same id whenever its request comes: it is found again when the answer was lost, and not made twice. */
import { createHash, randomUUID } from 'node:crypto';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import type { Member } from './accounts.ts';
import {
  type Columns,
  insertUnchecked,
  type NewRow,
  type OnlyColumns,
  sql,
  updateUnchecked,
} from './database.ts';
import { Refusal } from './refusal.ts';
import type { Tables } from './tables.ts';

/** What a request brought, with the id of the record in place of its keys. */
export function withId<Body extends Partial<Attempt>>(
  { membershipId }: Pick<Member, 'membershipId'>,
  { clientKey = randomUUID(), insteadOf = [], ...made }: Body,
): Omit<Body, keyof Attempt> & { id: string } {
  const [first = clientKey] = insteadOf;
  const name = createHash('sha256').update(`${membershipId} ${first}`).digest('hex');
  const id = [
    name.slice(0, 8),
    name.slice(8, 12),
    name.slice(12, 16),
    name.slice(16, 20),
    name.slice(20, 32),
  ];
  return { ...made, id: id.join('-') };
}

/** Where records are found by the keys of their requests: whoever sends other words must not hear that those are there. */
export const keyIsTaken = () =>
  new Refusal(409, 'key_taken', 'Something else was sent under this key before. Send this under a new one.');

/** Part of a write. `ofNew`: what it has from the beginning, and keeps. */
export function put<Name extends keyof Tables, Row extends Columns<Name> & { id: string }>(
  table: Name,
  record: Row & OnlyColumns<Name, Row>,
  ofNew: Omit<NewRow<Name>, keyof Row>,
): void {
  const { id, ...columns } = record;
  const isThere = updateUnchecked(table, columns, sql`id = ${id}`);
  if (!isThere) insertUnchecked(table, { ...ofNew, ...record });
}
