/**
 * Erases an organization in a process of its own. One statement for all of it would keep everybody from writing for
 * seconds: so a few records go at a time, and between two steps everybody else has their turn.
 */
import { setTimeout } from 'node:timers/promises';
import {
  all,
  get,
  joinSql,
  name,
  openWithoutReferences,
  run,
  type Sql,
  sql,
  write,
} from '#server/core/database.ts';
import { removeContent } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import { type OwnedTable, ownedTables } from './owned-tables.ts';

export type Erasure = {
  database: string;
  /** The folder with everything that is stored. */
  data: string;
  organizationId: string;
};

/** How long a step may take, and the rest after it. */
const STEP_MS = 4;
const REST_MS = 16;
/** How many rows go before the clock is looked at. */
const ROWS_AT_ONCE = 50;

export async function eraseRecords({ database, data, organizationId }: Erasure): Promise<void> {
  settings.data = data;
  openWithoutReferences(database);
  for (const table of ownedTables(organizationId)) {
    // What refers to others goes before them.
    await empty(table);
  }
}

type Key = Record<string, string | number>;

async function empty(table: OwnedTable): Promise<void> {
  let next = nextIn(table);
  while (next) {
    const first = next;
    const last = write(() => removeFrom(table, first));
    next = last && nextIn(table, last);
    await setTimeout(REST_MS);
  }
}

/** The key of its first row that is the organization's. Looking for it takes as long as it takes, and keeps nobody waiting. */
const nextIn = ({ table, key, isIts }: OwnedTable, after?: Key): Key | undefined =>
  get<Key>(
    sql`select ${key} from ${table} where ${after ? sql`(${key}) > (${valuesOf(after)})` : sql`true`} and ${isIts}
        order by ${key} limit 1`,
  );

/** Part of a write. Answers how far it came; nothing at the end of the table. */
function removeFrom(owned: OwnedTable, first: Key): Key | undefined {
  const { table, key } = owned;
  const until = performance.now() + STEP_MS;
  let left = sql`(${key}) >= (${valuesOf(first)})`;
  while (true) {
    const last = get<Key>(
      sql`select ${key} from ${table} where ${left} order by ${key} limit 1 offset ${ROWS_AT_ONCE - 1}`,
    );
    remove(owned, last ? sql`${left} and (${key}) <= (${valuesOf(last)})` : left);
    if (!last || performance.now() > until) return last;
    left = sql`(${key}) > (${valuesOf(last)})`;
  }
}

function remove({ table, isIts }: OwnedTable, isHere: Sql): void {
  const removal = sql`delete from ${table} where ${isHere} and ${isIts}`;
  if (table.text !== name('files').text) run(removal);
  else for (const { id } of all<{ id: string }>(sql`${removal} returning id`)) removeContent(id);
}

const valuesOf = (key: Key): Sql =>
  joinSql(
    Object.values(key).map((value) => sql`${value}`),
    ', ',
  );
