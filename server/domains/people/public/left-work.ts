/** What people were at work on when they left, until somebody takes it over. */
import { fromAreas } from '#server/core/areas.ts';
import { all, anyOf, run, type Sql, sql } from '#server/core/database.ts';
import type { HandOver, LeftWork } from '#server/core/domain.ts';
import type { WorkCounts } from '#shared/records/team.ts';

export const leftWorkTables = {
  'work that people leave behind': `
  create table leftWork (
    membershipId text not null references memberships on delete cascade,      -- who left
    kind text not null,                       -- as in WorkCounts
    recordId text not null,                   -- of the area that has this kind
    organizationId text not null references organizations on delete cascade,
    primary key (membershipId, kind, recordId)
  ) strict, without rowid;`,
};

/** Mailboxes come first: whoever does not see one cannot be given its tickets. */
const KINDS = ['mailboxes', 'tickets', 'channels', 'conversations'] as const satisfies (keyof WorkCounts)[];

const workOf = (kind: keyof WorkCounts): LeftWork[] =>
  fromAreas('leftWork').flatMap(([, work]) => work[kind] ?? []);

/** Part of the write in which somebody leaves the team. */
export function leaveWork(membershipId: string, organizationId: string): void {
  for (const kind of KINDS) {
    const ids = workOf(kind).flatMap(({ leave }) => leave(membershipId));
    run(
      sql`insert into leftWork (membershipId, kind, recordId, organizationId)
          select ${membershipId}, ${kind}, value, ${organizationId} from json_each(${JSON.stringify(ids)})`,
    );
  }
}

/** How much of it still waits for somebody, by the membership of who left it. */
export function leftWorkIn(organizationId: string): Map<string, WorkCounts> {
  const work = new Map<string, WorkCounts>();
  for (const kind of KINDS) {
    const rows = workOf(kind).flatMap(({ waits }) =>
      all<{ membershipId: string; count: number }>(
        sql`select membershipId, count(*) as count from leftWork
            where membershipId in (select id from memberships where memberships.organizationId = ${organizationId}
              and leftAt is not null) and kind = ${kind} and ${waits}
            group by membershipId`,
      ),
    );
    for (const { membershipId, count } of rows) {
      const counts = work.get(membershipId) ?? { tickets: 0, mailboxes: 0, channels: 0, conversations: 0 };
      work.set(membershipId, { ...counts, [kind]: count });
    }
  }
  return work;
}

const idsWhere = (condition: Sql) =>
  all<{ id: string }>(sql`select recordId as id from leftWork where ${condition}`).map(({ id }) => id);

/** Part of a write. Answers how much the successor has got, of what was shown as waiting. */
export function handOverWork(over: HandOver): WorkCounts {
  const counts = KINDS.map((kind) => {
    const theirs = sql`membershipId = ${over.leaverId} and kind = ${kind}`;
    const waiting = new Set(workOf(kind).flatMap(({ waits }) => idsWhere(sql`${theirs} and ${waits}`)));
    const ids = idsWhere(theirs);
    const given = workOf(kind).flatMap(({ handOver }) => handOver(ids, over));
    run(sql`delete from leftWork where ${theirs} and recordId in ${anyOf(given)}`);
    return [kind, given.filter((id) => waiting.has(id)).length];
  });
  for (const [, takeOver] of fromAreas('atHandOver')) takeOver(over);
  return Object.fromEntries(counts) as WorkCounts;
}
