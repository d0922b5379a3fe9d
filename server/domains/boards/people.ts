/** Who is on a board, and the keys by which their pages reach it. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, run, type Sql, sql } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { BoardPerson } from '#shared/records/boards.ts';
import type { BoardRole, PersonKind } from '#shared/vocabulary/boards.ts';

/** Somebody on a board, as their key tells. */
export type OnBoard = {
  personId: string;
  boardId: string;
  organizationId: string;
  sessionId: string | null;
  role: BoardRole;
  kind: PersonKind;
  /** Of members. */
  membershipId: string | null;
  /** Of a screen: the member who put the board there. */
  broughtById: string | null;
};

/** Part of a write: a member of the organization comes to a board. */
export function addPerson(boardId: string, membershipId: string, role: BoardRole): string {
  const id = randomUUID();
  insert('boardPeople', { id, boardId, membershipId, role, kind: 'member', colour: nextColour(boardId) });
  return id;
}

/** Part of a write: somebody who came by code or link. */
export function addVisitor(boardId: string, name: string, role: BoardRole): string {
  const id = randomUUID();
  insert('boardPeople', { id, boardId, name, role, kind: 'visitor', colour: nextColour(boardId) });
  return id;
}

/** Part of a write: a screen that a member put the board on, or one that came by code. */
export function addTv(boardId: string, broughtById: string | null): string {
  const id = randomUUID();
  const tv = { id, boardId, broughtById, name: 'TV', role: 'viewer', kind: 'tv' };
  insert('boardPeople', { ...tv, colour: nextColour(boardId) });
  return id;
}

const nextColour = (boardId: string): number =>
  get<{ count: number }>(sql`select count(*) as count from boardPeople where boardId = ${boardId}`)?.count ??
  0;

/** Part of a write: the key opens the board for this person, until their session ends if they have one. */
export function keepKey(key: string, personId: string, sessionId: string | null): void {
  run(
    sql`insert into boardKeys (hash, personId, sessionId) values (${hashOf(key)}, ${personId}, ${sessionId})
        on conflict do nothing`,
  );
}

/** Members are people who are in the organization now, and not its guests. */
const isStillThere = sql`removedAt is null and (coalesce(membershipId, broughtById) is null
    or exists (select 1 from members where members.id = coalesce(membershipId, broughtById) and not guest))`;

/** Who came by code or link stays only as long as the hosts let guests in. */
export const isGuestOfBoard = sql`membershipId is null and broughtById is null`;

/**
 * In statements about `boardPeople`: the role that somebody has now. Who only reads in the organization does so on its boards,
 * unless a host has said otherwise since, and has their own role again when that is over.
 */
export const roleNow = sql`iif(not roleForReader and exists (select 1 from memberships as reader
    where reader.id = boardPeople.membershipId and reader.role = 'read_only'), 'viewer', boardPeople.role)`;

/** Part of a write: what a host chose for somebody. */
export function giveRoleOnBoard(personId: string, role: BoardRole): void {
  run(
    sql`update boardPeople set role = ${role}, roleForReader = exists (select 1 from memberships as reader
          where reader.id = boardPeople.membershipId and reader.role = 'read_only') where id = ${personId}`,
  );
}

export function personOfKey(key: string): OnBoard {
  const person = get<OnBoard>(
    sql`select boardPeople.id as personId, boardId, organizationId, sessionId, ${roleNow} as role, kind,
          membershipId, broughtById
        from boardKeys join boardPeople on boardPeople.id = personId join boards on boards.id = boardId
        where hash = ${hashOf(key)} and ${isStillThere}
          and (not (${isGuestOfBoard}) or coalesce(settings ->> 'visitorMode', 'off') <> 'off')`,
  );
  if (!person) throw new Refusal(403, 'no_board', 'You are no longer on this board');
  return person;
}

/** A condition on the table `boards`: the member leads it. */
export const isLedBy = ({ membershipId }: Pick<Member, 'membershipId'>): Sql =>
  sql`exists (select 1 from boardPeople where boardPeople.boardId = boards.id
        and membershipId = ${membershipId} and ${roleNow} = 'host' and removedAt is null)`;

export const isHostOf = (member: Pick<Member, 'membershipId'>, boardId: string): boolean =>
  get(sql`select 1 from boards where id = ${boardId} and ${isLedBy(member)}`) !== undefined;

/** Everyone who has been on the board and may come back. */
export function peopleOf(boardId: string): Omit<BoardPerson, 'present' | 'me'>[] {
  return all(
    sql`select boardPeople.id, coalesce(displayName, name, '') as name, ${roleNow} as role, kind, colour
        from boardPeople left join memberships on memberships.id = membershipId
          left join users on users.id = userId
        where boardId = ${boardId} and ${isStillThere} order by boardPeople.rowid`,
  );
}

/** Where a member who leaves the organization was, and the screens that they put boards on. */
export const placesOf = (membershipId: string): { personId: string; boardId: string; role: BoardRole }[] =>
  all(
    sql`select id as personId, boardId, ${roleNow} as role from boardPeople where ${membershipId} in (membershipId, broughtById)`,
  );
