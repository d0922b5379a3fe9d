/**
 * Where the records of an organization are. The tables tell it themselves: by their column `organizationId`, or by what they
 * refer to.
 */
import { all, joinSql, name, type Sql, sql } from '#server/core/database.ts';

export type OwnedTable = {
  table: Sql;
  /** Its key, by which its rows lie. */
  key: Sql;
  /** A condition: the row is the organization's. */
  isIts: Sql;
};

/** A row that refers to another one for as long as it is there. */
type Reference = { parent: string; from: string; to: string | null; lasts: number };

/** Those that refer to others stand before them. */
export function ownedTables(organizationId: string): OwnedTable[] {
  const tables = all<{ name: string; wr: number }>(
    sql`select name, wr from pragma_table_list where schema = 'main' and type = 'table' and name not like 'sqlite_%'`,
  );
  const referencesOf = new Map(tables.map((table) => [table.name, readReferences(table.name)]));
  const conditions = new Map<string, Sql | undefined>();

  const conditionOf = (table: string): Sql | undefined => {
    if (!conditions.has(table)) {
      // While it is being found out, the way back to the table itself leads nowhere.
      conditions.set(table, undefined);
      conditions.set(table, findCondition(table));
    }
    return conditions.get(table);
  };
  const findCondition = (table: string): Sql | undefined => {
    if (table === 'organizations') return sql`${name(table)}.id = ${organizationId}`;
    if (columnsOf(table).some((column) => column.name === 'organizationId')) {
      return sql`${name(table)}.organizationId = ${organizationId}`;
    }
    for (const { parent, from, to, lasts } of referencesOf.get(table) ?? []) {
      const isTheirs = lasts ? conditionOf(parent) : undefined;
      const key = to ?? keyOf(parent)[0];
      if (!isTheirs || key === undefined) continue;
      return sql`exists (select 1 from ${name(parent)}
          where ${name(parent)}.${name(key)} = ${name(table)}.${name(from)} and ${isTheirs})`;
    }
    return undefined;
  };

  const ordered = new Set<string>();
  const add = (table: string, road: readonly string[]) => {
    if (ordered.has(table) || road.includes(table)) return;
    for (const [other, references] of referencesOf) {
      if (references.some(({ parent }) => parent === table)) add(other, [...road, table]);
    }
    ordered.add(table);
  };
  for (const table of referencesOf.keys()) add(table, []);

  const withoutRowid = new Set(tables.filter(({ wr }) => wr === 1).map((table) => table.name));
  return [...ordered].flatMap((table) => {
    const isIts = conditionOf(table);
    const key = withoutRowid.has(table) ? keyOf(table) : ['rowid'];
    return isIts ? [{ table: name(table), key: joinSql(key.map(name), ', '), isIts }] : [];
  });
}

const readReferences = (table: string): Reference[] =>
  all(
    sql`select "table" as parent, "from", "to", on_delete = 'CASCADE' and ("notnull" or pk > 0) as lasts
        from pragma_foreign_key_list(${table}) as refers join pragma_table_info(${table}) on name = "from"
        where refers.seq = 0`,
  );

const columnsOf = (table: string) =>
  all<{ name: string; pk: number }>(sql`select name, pk from pragma_table_info(${table}) order by pk`);

const keyOf = (table: string): string[] =>
  columnsOf(table).flatMap((column) => (column.pk > 0 ? [column.name] : []));
