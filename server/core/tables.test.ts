import { afterAll, expect, test } from 'vitest';
import { domains } from '../domains/index.ts';
import { all, closeDatabase, openDatabase, sql } from './database.ts';

afterAll(closeDatabase);

const TYPES: Readonly<Record<string, string>> = {
  TEXT: 'string',
  INTEGER: 'number',
  REAL: 'number',
  BLOB: 'Uint8Array',
  // Of an index for searching.
  '': 'string',
};

type Column = {
  name: string;
  type: string;
  filled: number;
  /** It may be left out. */
  optional: number;
  generated: number;
  refersTo: string | null;
};

const columnsOf = (table: string) =>
  all<Column>(
    sql`select name, type, "notnull" or pk as filled, hidden > 1 as generated,
          not "notnull" and not pk or dflt_value is not null or pk and type = 'INTEGER' as optional,
          (select "table" from pragma_foreign_key_list(${table}) where "from" = name) as refersTo
        from pragma_table_xinfo(${table}) where hidden <> 1
        union all select 'rowid', 'INTEGER', 1, 0, 1, null from pragma_table_list where name = ${table} and type = 'virtual'
        order by name`,
  );

/**
 * For sideSessions, `kind` becomes `kind: string; // push, share` and `organizationId` becomes
 * `organizationId: string; // → organizations`. With both a reference and a note, a colon joins
 * them.
 */
function lineOf({ name, type, filled, optional, generated, refersTo }: Column, note?: string): string {
  const holds = generated ? 'never' : `${TYPES[type]}${filled ? '' : ' | null'}`;
  const notes = [refersTo && `→ ${refersTo}`, note].filter(Boolean).join(': ');
  return `    ${name}${optional ? '?' : ''}: ${holds};${notes && ` // ${notes}`}\n`;
}

/** What stands behind "--" in the areas' SQL, by "table.column", and of tables by "table.". */
function notesIn(texts: readonly string[]): Map<string, string> {
  const notes = new Map<string, string>();
  for (const text of texts) {
    let table = '';
    for (const line of text.split('\n')) {
      const [, made, changed, added] =
        /create table "?(\w+)|alter table (\w+) add column (\w+)/i.exec(line) ?? [];
      table = made ?? changed ?? table;
      // A note on the "create table" line gets an empty column name and so belongs to the table. A
      // line that holds nothing but a comment yields undefined and is skipped.
      const column = made ? '' : (added ?? /^\s*(\w+)/.exec(line)?.[1]);
      const note = /-- (.+)/.exec(line)?.[1]?.trim();
      // Later texts overwrite earlier ones, so the order in which the caller passes them decides
      // which note stays.
      if (note && column !== undefined) notes.set(`${table}.${column}`, note);
    }
  }
  return notes;
}

test('tables.ts tells the tables as they are now: `npm run unit -- core/tables -u` writes it anew', async () => {
  openDatabase(':memory:', domains);
  const notes = notesIn([
    ...domains.flatMap(({ tables = {} }) => Object.values(tables)),
    // These know tables by the names that they have now.
    ...all<{ made: string }>(sql`select sql as made from sqlite_schema where type = 'table'`).map(
      ({ made }) => made,
    ),
  ]);
  const tables = all<{ name: string }>(
    sql`select name from pragma_table_list
        where schema = 'main' and type in ('table', 'virtual') and name not like 'sqlite_%' order by name`,
  ).map(({ name: table }) => {
    const columns = columnsOf(table).map((column) => lineOf(column, notes.get(`${table}.${column.name}`)));
    const note = notes.get(`${table}.`);
    return `${note ? `  /** ${note} */\n` : ''}  ${table}: {\n${columns.join('')}  };\n`;
  });
  const text = `/**
 * All tables as they are now. A column with a question mark may be left out of a new row; what is \`never\` written follows from
 * the others. "→ users" refers to a row of \`users\`.
 *
 * Nobody edits this file. Once an area's \`tables\` have changed, or where two changes met, this writes it anew:
 *
 *     npm run unit -- core/tables -u
 */
export type Tables = {
${tables.join('')}};
`;
  await expect(text).toMatchFileSnapshot('tables.ts');
});
