/**
 * The one SQLite connection of the server. Statements are written with the `sql` tag, which binds every value:
 *
 *   const ticket = get<TicketRow>(sql`select * from tickets where id = ${id}`);
 *
 * Changes happen inside `write`, one synchronous transaction.
 */
import { DatabaseSync, type DatabaseSyncOptions, type StatementSync } from 'node:sqlite';
import { COUNTED_CHANGES } from './counted-changes.ts';
import type { Tables } from './tables.ts';

export type Value = string | number | bigint | boolean | null | undefined | Uint8Array;
export type Sql = { readonly text: string; readonly values: readonly Value[] };

/** Searches are built in thousands of ways, and each prepared statement takes up memory. */
const MOST_STATEMENTS = 500;

/** In ms: how long a write waits for another one, of a thread of ours or of another program. */
const PATIENCE = { usual: 5000, whileHeld: 100 };

const SQLITE_BUSY = 5;

/** What a new row of a table may hold; yes and no are numbers there. */
export type NewRow<Name extends keyof Tables> = {
  [Column in keyof Tables[Name]]: number extends Tables[Name][Column]
    ? Tables[Name][Column] | boolean
    : Tables[Name][Column];
};
export type Columns<Name extends keyof Tables> = Partial<NewRow<Name>>;
/** Refuses what is no column, also where it comes with a whole record. */
export type OnlyColumns<Name extends keyof Tables, Row> = {
  [Column in Exclude<keyof Row, keyof Tables[Name]>]: never;
};
/** What is read of a table by its columns' own names: one that it does not have is refused. */
export type RowOf<Name extends keyof Tables, Row extends OnlyColumns<Name, Row>> = Row;

type Prepared = { text: string; statement: StatementSync; columns: readonly string[] };
type Values = readonly unknown[];

/** What people were told is saved, and what has left as an e-mail, is still known after a power cut. */
const SAFE = 'full';

let database: DatabaseSync | undefined;
/** Another program does not let go of the database. */
let isHeld = false;
let statements = new Map<string, Prepared>();
let depth = 0;
let afterCommit = new Set<() => void>();

/**
 * A statement or a piece of one. Inserted values are bound; inserted pieces become part of the text.
 *
 * The plus means nothing but keeps SQLite from looking at the values while it plans. Otherwise it plans most statements anew each
 * time, in case another value is better found in another way, and that takes longer than they do.
 */
export function sql(parts: TemplateStringsArray, ...inserts: (Value | Sql)[]): Sql {
  let text = parts[0] ?? '';
  const values: Value[] = [];
  inserts.forEach((insert, index) => {
    if (isPiece(insert)) {
      text += insert.text;
      values.push(...insert.values);
    } else {
      text += '+?';
      values.push(insert);
    }
    text += parts[index + 1];
  });
  return { text, values };
}

/** Joins pieces, for instance the conditions of a filter with ` and `. */
export function joinSql(pieces: readonly Sql[], separator: ' and ' | ' or ' | ', '): Sql {
  return {
    text: pieces.map(({ text }) => text).join(separator),
    values: pieces.flatMap(({ values }) => values),
  };
}

/** `column in ${anyOf(ids)}`: one bound value however long the list, so the statement stays the same. */
export function anyOf(values: readonly (string | number)[]): Sql {
  return sql`(select value from json_each(${JSON.stringify(values)}))`;
}

export function all<Row>(query: Sql): Row[] {
  const { statement, columns } = prepare(query);
  const found = statement.all(...bound(query)) as unknown as Values[];
  return found.map((values) => asRow(columns, values));
}

/** The rows one after the other, for more of them than memory holds. Whoever reads them changes nothing meanwhile. */
export function each<Row>(query: Sql): IterableIterator<Row> {
  const { statement, columns } = prepare(query);
  const found = statement.iterate(...bound(query)) as unknown as IteratorObject<Values>;
  return found.map((values) => asRow(columns, values));
}

export function get<Row>(query: Sql): Row | undefined {
  const { statement, columns } = prepare(query);
  const found = statement.get(...bound(query)) as Values | undefined;
  return found && asRow(columns, found);
}

/**
 * The driver gives the values alone: its own objects are slow to make and to read, and stay in memory until the garbage collector
 * takes its long way round.
 */
function asRow<Row>(columns: readonly string[], values: Values): Row {
  const row: Record<string, unknown> = {};
  columns.forEach((column, place) => {
    row[column] = values[place];
  });
  return row as Row;
}

/** Runs a change and answers how many rows it touched. */
export function run(query: Sql): number {
  if (depth === 0) throw new Error('Changes to the database belong inside write().');
  return Number(prepare(query).statement.run(...bound(query)).changes);
}

/** Undefined columns take their default. */
export function insert<Name extends keyof Tables, Row extends NewRow<Name>>(
  table: Name,
  record: Row & OnlyColumns<Name, Row>,
): void {
  insertUnchecked(table, record);
}

/** Where the compiler cannot tell which table it is. */
export function insertUnchecked(table: string, record: object): void {
  const given = givenIn(record);
  const columns = given.map(([column]) => name(column));
  const values = given.map(([, value]) => sql`${value}`);
  run(sql`insert into ${name(table)} (${joinSql(columns, ', ')}) values (${joinSql(values, ', ')})`);
}

/** Changes the given columns; undefined ones stay as they are. */
export function update<Name extends keyof Tables, Changes extends Columns<Name>>(
  table: Name,
  changes: Changes & OnlyColumns<Name, Changes>,
  where: Sql,
): number {
  return updateUnchecked(table, changes, where);
}

/** Where the compiler cannot tell which table it is. */
export function updateUnchecked(table: string, changes: object, where: Sql): number {
  const given = givenIn(changes);
  if (given.length === 0) return 0;
  const assignments = given.map(([column, value]) => sql`${name(column)} = ${value}`);
  return run(sql`update ${name(table)} set ${joinSql(assignments, ', ')} where ${where}`);
}

const givenIn = (record: object): [column: string, value: Value][] =>
  Object.entries(record).filter(([, value]) => value !== undefined);

/**
 * One transaction. Nothing may be awaited inside: all requests share the connection, and another request's rows
 * would be lost with ours when we roll back. A write inside a write belongs to the outer one.
 */
export function write<Result>(work: () => Result extends PromiseLike<unknown> ? never : Result): Result {
  return depth > 0 ? work() : transaction(open(), work);
}

/**
 * The same for what does no harm if a power cut in the next seconds takes it back, such as what would then be made again. It does
 * not wait until the disk has it, which often takes longer than all else. The next `write` does, for both.
 */
export function writeLightly<Result>(
  work: () => Result extends PromiseLike<unknown> ? never : Result,
): Result {
  return depth > 0 ? work() : transaction(open(), work, 'normal');
}

function transaction<Result>(db: DatabaseSync, work: () => Result, synchronous = SAFE): Result {
  let result: Result;
  try {
    if (synchronous !== SAFE) db.exec(`pragma synchronous = ${synchronous}`);
    begin(db);
    depth = 1;
    result = work();
    if (result instanceof Promise) throw new Error('Nothing may be awaited inside write().');
    db.exec('commit');
  } catch (error) {
    if (db.isTransaction) db.exec('rollback');
    afterCommit = new Set();
    throw error;
  } finally {
    depth = 0;
    // What the tasks write is another matter.
    if (synchronous !== SAFE) db.exec(`pragma synchronous = ${SAFE}`);
  }
  const tasks = afterCommit;
  afterCommit = new Set();
  for (const task of tasks) {
    // Whoever asked for what is written now is not told that it failed: they would ask for it again.
    try {
      task();
    } catch (error) {
      console.error(error);
    }
  }
  return result;
}

/** Nobody gets an answer while a write waits: for a program that holds the database for minutes, that happens only once. */
function begin(db: DatabaseSync): void {
  try {
    db.exec('begin immediate');
  } catch (error) {
    if (isLocked(error)) setHeld(db, true);
    throw error;
  }
  if (isHeld) setHeld(db, false);
}

function setHeld(db: DatabaseSync, held: boolean): void {
  isHeld = held;
  db.exec(`pragma busy_timeout = ${held ? PATIENCE.whileHeld : PATIENCE.usual}`);
}

/** Something else writes, and did not let go in time. It passes: `no-room.ts` has what waits for that. */
export function isLocked(error: unknown): boolean {
  const { errcode = 0 } = (error ?? {}) as { errcode?: number };
  return errcode % 256 === SQLITE_BUSY;
}

/** Part of a write that happens whole or not at all: whoever catches what it throws can go on with the write. */
export function wholly<Result>(work: () => Result): Result {
  const db = open();
  const tasks = new Set(afterCommit);
  db.exec('savepoint part');
  try {
    return work();
  } catch (error) {
    // Without room on the disk, the database has taken back the whole write.
    if (db.isTransaction) db.exec('rollback to part');
    afterCommit = tasks;
    throw error;
  } finally {
    if (db.isTransaction) db.exec('release part');
  }
}

/**
 * Part of a write that the rest does not depend on. When it fails, nothing of it stays, the server's log tells why, and the
 * write goes on.
 */
export function attempt(work: () => void): void {
  try {
    wholly(work);
  } catch (error) {
    if (!open().isTransaction) throw error;
    console.error(error);
  }
}

/**
 * Runs the task once the current write is safe on disk, at once outside of one, never after a rollback. The same
 * function given several times runs once.
 */
export function whenWritten(task: () => void): void {
  if (depth > 0) afterCommit.add(task);
  else task();
}

/** The changes that an area made to its tables, oldest first: the SQL of each under a name of its own. */
export type TableChanges = Readonly<Record<string, string>>;

/** Opens the file (or `:memory:`) and makes the changes to its areas' tables that it does not have yet. */
export function openDatabase(file: string, areas: readonly { name: string; tables?: TableChanges }[]): void {
  const opened = connect(file, { enableForeignKeyConstraints: true });
  // In KB. With the usual 2 MB, answers that look at thousands of rows read half of them from the file each time.
  opened.exec('pragma journal_mode = wal; pragma cache_size = -16000;');
  write(() => {
    run(sql`create table if not exists tableChanges (name text primary key) strict, without rowid`);
    nameCountedChanges();
    const made = new Set(all<{ name: string }>(sql`select name from tableChanges`).map(({ name }) => name));
    const owners = new Map<string, string>();
    for (const { name: area, tables = {} } of areas) {
      for (const [change, text] of Object.entries(tables)) {
        const owner = owners.get(change);
        if (owner) throw new Error(`${owner} and ${area} both have a change named “${change}”.`);
        owners.set(change, area);
        if (made.has(change)) continue;
        open().exec(text);
        insert('tableChanges', { name: change });
      }
    }
    if (made.difference(owners).size > 0) {
      console.warn('This data was used by a newer Halvo Varno. An older one can lose what that has added.');
    }
  });
}

function connect(file: string, options: DatabaseSyncOptions): DatabaseSync {
  closeDatabase();
  database = new DatabaseSync(file, { timeout: PATIENCE.usual, ...options });
  database.exec(`pragma synchronous = ${SAFE};`);
  return database;
}

/** For another process, which then reads everything as it is at this moment, whatever happens meanwhile. */
export function openSnapshot(file: string): void {
  connect(file, { readOnly: true }).exec('begin; select 1 from sqlite_schema;');
}

/**
 * For another process that removes whole sets of records: each table is on its own, so removing a row neither looks for
 * others that refer to it nor removes them.
 */
export function openWithoutReferences(file: string): void {
  connect(file, { enableForeignKeyConstraints: false });
}

/** For other processes. */
export function databaseFile(): string {
  const file = open().location();
  if (file === null) throw new Error('Other processes reach only a database that is a file.');
  return file;
}

function nameCountedChanges(): void {
  if (!get(sql`select name from sqlite_schema where name = 'areas'`)) return;
  for (const { name: area, changes } of all<{ name: string; changes: number }>(sql`select * from areas`)) {
    for (const change of COUNTED_CHANGES[area]?.slice(0, changes) ?? []) {
      insert('tableChanges', { name: change });
    }
  }
  run(sql`drop table areas`);
}

export function closeDatabase(): void {
  database?.close();
  database = undefined;
  isHeld = false;
  statements = new Map();
}

function open(): DatabaseSync {
  if (!database) throw new Error('The database is not open.');
  return database;
}

function prepare({ text }: Sql): Prepared {
  const prepared = statements.get(text) ?? prepareNew(text);
  // The last one used stands last, under the text that it had before: a new one would stay in memory for long after its use.
  statements.delete(text);
  statements.set(prepared.text, prepared);
  if (statements.size > MOST_STATEMENTS) {
    const [[oldest, unused] = ['', undefined]] = statements;
    statements.delete(oldest);
    // Whoever collects the garbage does not know how much memory it takes. The types do not know that it can end.
    (unused?.statement as Partial<Disposable> | undefined)?.[Symbol.dispose]?.();
  }
  return prepared;
}

function prepareNew(text: string): Prepared {
  const statement = open().prepare(text);
  statement.setReturnArrays(true);
  return { text, statement, columns: statement.columns().map(({ name: column }) => column) };
}

const bound = ({ values }: Sql) =>
  values.map((value) => (typeof value === 'boolean' ? Number(value) : (value ?? null)));

const isPiece = (insert: Value | Sql): insert is Sql =>
  typeof insert === 'object' && insert !== null && 'text' in insert && 'values' in insert;

/** The name of a table or column that is known only while the server runs. */
export function name(identifier: string): Sql {
  if (!/^\w+$/.test(identifier)) throw new Error(`Not the name of a table or column: ${identifier}`);
  return { text: `"${identifier}"`, values: [] };
}
