/** What Halvo Qimo wrote of the team's weeks, for those who run it. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, sql, update } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isSeenByAll } from '#server/domains/mail/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { isUnderway } from '#server/domains/qimo/public/work.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { CheckinMove, QimoCheckin } from '#shared/records/qimo-reviews.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { CHECKIN_ROLES } from '#shared/vocabulary/qimo-reviews.ts';
import type { CheckinWords } from './plain-checkin.ts';

/**
 * The partial unique index allows one weekly check-in for each organization and week, while asked
 * ones may share a week. Deleting a check-in takes its moves along. `workId` has no foreign key,
 * so a row can outlive its work, and checkinsFor checks for that.
 */
export const checkinTables = {
  'weekly check-ins': `
  create table checkins (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    status text not null,                     -- writing, ready, failed
    trigger text not null,                    -- weekly, asked
    week text not null,                       -- its first day
    problem text,
    title text not null default '',
    summary text not null default '',
    createdAt text not null,
    readyAt text,
    requestedById text references memberships on delete set null,
    workId text
  ) strict;
  create index checkinsOfOrganization on checkins (organizationId, createdAt);
  create unique index weeklyCheckins on checkins (organizationId, week) where trigger = 'weekly';
  create table checkinMoves (
    id text primary key,
    checkinId text not null references checkins on delete cascade,
    place integer not null,
    kind text not null,                       -- reply, look, task
    text text not null,
    ticketId text references tickets (id) on delete cascade,
    state text not null default 'open'        -- done, dismissed
  ) strict;
  create index movesOfCheckin on checkinMoves (checkinId, place);`,
};

type Row = Omit<QimoCheckin, 'sample' | 'moves'> & { workId: string | null };

/**
 * Decides who reads the list, a single check-in and its title. finishCheckin repeats the same rule
 * in SQL when it picks whom to notify, so the two must change together.
 */
export const readsCheckins = ({ role, guest }: Member): boolean => !guest && CHECKIN_ROLES.includes(role);

/**
 * For a member who may not read check-ins the condition is plain false, so no row matches and it
 * looks the same as a check-in that is gone.
 */
export const readableCheckin = recordOf(
  sql`checkins`,
  (member) => (readsCheckins(member) ? ofOrganization(member) : sql`false`),
  'This check-in is not here any more.',
);

/**
 * Ties the move to the check-in in the same path. The condition names no organization, so it leans
 * on that check-in having been found for this member.
 */
export const moveOfCheckin = recordOf<{ state: CheckinMove['state'] }>(
  sql`checkinMoves`,
  (_, { checkin }) => sql`checkinId = ${checkin}`,
  'This suggestion is not here any more.',
);

/** For the news of it. */
export function titleOfCheckin(id: string, member: Member): string | undefined {
  // Without this check the news could show a title to somebody who has lost the role since.
  if (!readsCheckins(member)) return undefined;
  return get<{ title: string }>(
    sql`select title from checkins where id = ${id} and ${ofOrganization(member)}`,
  )?.title;
}

const MOST_LISTED = 12;

/**
 * Newest first, with rowid deciding between rows of the same moment. askForCheckin looks for one
 * in progress in this list, so it sees no further back than these rows.
 */
export function checkinsFor(member: Member): QimoCheckin[] {
  const rows = all<Row>(
    sql`select id, status, trigger, problem, title, summary, week, readyAt, createdAt, workId,
          ${memberName(sql`requestedById`)} as requestedBy
        from checkins where organizationId = ${member.organizationId} order by createdAt desc, rowid desc limit ${MOST_LISTED}`,
  );
  // One query fetches the moves of all listed check-ins. It sorts by place and groupBy keeps that
  // order, so each group is ready to show.
  const moves = Map.groupBy(
    movesOf(
      member,
      rows.map(({ id }) => id),
    ),
    ({ checkinId }) => checkinId,
  );
  // `workId` is taken out before the rows leave the server. A row still marked as writing whose
  // work is no longer underway is shown as failed, but the stored row stays untouched.
  return rows.map(({ workId, ...checkin }) => ({
    ...checkin,
    // Halvo Qimo may have been switched off meanwhile.
    ...(checkin.status === 'writing' &&
      !isUnderway(workId ?? '') && { status: 'failed', problem: 'It was not written to its end.' }),
    // Without an engine it holds plain counts, which are true.
    sample: false,
    moves: (moves.get(checkin.id) ?? []).map(({ checkinId: _whose, number, subject, ticketId, ...move }) => ({
      ...move,
      ticket: ticketId === null ? null : { id: ticketId, number, subject },
    })),
  }));
}

/**
 * The left join fills `number` and `subject` just for moves with a ticket, so checkinsFor looks at
 * `ticketId` before it builds one from them.
 */
type MoveRow = Omit<CheckinMove, 'ticket'> & {
  checkinId: string;
  ticketId: string | null;
  number: number;
  subject: string;
};

/** Without those about tickets that the reader does not see, or that are deleted by now. */
const movesOf = (member: Member, checkinIds: readonly string[]): MoveRow[] =>
  all<MoveRow>(
    sql`select checkinMoves.id, checkinId, kind, text, state, ticketId, number, subject
        from checkinMoves left join tickets on tickets.id = ticketId and deletedAt is null and ${visibleTickets(member)}
        where checkinId in ${anyOf(checkinIds)} and (ticketId is null or tickets.id is not null)
        order by checkinId, place`,
  );

export type NewCheckin = Pick<Row, 'trigger' | 'week'> & { organizationId: string; requestedById?: string };

/** Part of a write. */
export function addCheckin(checkin: NewCheckin, id = randomUUID()): string {
  // The row exists from the start as 'writing', so the list can show it before there is any text.
  insert('checkins', { id, status: 'writing', createdAt: now(), ...checkin });
  return id;
}

/** Part of the write in which the engine's answer counts. */
export function finishCheckin(id: string, { title, summary, moves }: CheckinWords): void {
  const checkin = get<{ organizationId: string; trigger: string }>(
    sql`select * from checkins where id = ${id}`,
  );
  // The check-in may have been deleted while the engine wrote, for instance along with its
  // organization; then there is nothing to finish.
  if (!checkin) return;
  const { organizationId, trigger } = checkin;
  // Either one may be blank, but not both. This comes before the first update, so a refused reply
  // leaves no half-filled check-in.
  if (title.trim() === '' && summary.trim() === '') {
    throw new Refusal(502, 'engine_failed', QIMO_WORK_ERRORS.engine_failed);
  }
  update('checkins', { status: 'ready', title, summary, readyAt: now() }, sql`id = ${id}`);
  // `place` is the position in the reply, and skipped moves leave gaps: if the second of three is
  // dropped, 0 and 2 are stored. Reading sorts by it, so gaps do no harm.
  moves.forEach(({ ref, kind, text }, place) => {
    // The ref comes from the engine's reply, so it is looked up again within the organization and
    // among the tickets that the whole team sees. A null ref matches no row.
    const ticket = get<{ id: string }>(
      sql`select id from tickets where id = ${ref} and organizationId = ${organizationId} and ${isSeenByAll}`,
    );
    // A null ref is a move about no ticket and is kept. A ref that finds nothing drops the move,
    // rather than leave a text about a ticket that nobody can open.
    if (text.trim() === '' || (ref !== null && !ticket)) return;
    insert('checkinMoves', { id: randomUUID(), checkinId: id, place, kind, text, ticketId: ticket?.id });
  });
  // An asked check-in brings no news.
  if (trigger !== 'weekly') return;
  const readers = all<{ id: string }>(
    sql`select id from members where organizationId = ${organizationId} and not guest and role in ${anyOf(CHECKIN_ROLES)}`,
  );
  // The check-in's own id is the record of the news, and the seen route settles the news by that
  // same id.
  notify({ organizationId, recordId: id, to: { checkin: readers.map((reader) => reader.id) } });
}

/** Part of a write. */
export const failCheckin = (id: string, problem: string): number =>
  update('checkins', { status: 'failed', problem }, sql`id = ${id}`);

/** Part of a write: what is done or dismissed stays so. */
export const settleMove = (id: string, state: 'done' | 'dismissed'): number =>
  run(sql`update checkinMoves set state = ${state} where id = ${id} and state = 'open'`);
