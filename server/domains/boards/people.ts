/** Who is on a board, and the keys by which their pages reach it. */
import { createHash, createHmac, randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { BoardPerson, OpenedBoard } from '#shared/records/boards.ts';
import type { BoardRole, PersonKind } from '#shared/vocabulary/boards.ts';

/** Somebody on a board, as their key tells. */
export type OnBoard = {
  personId: string;
  boardId: string;
  organizationId: string;
  sessionId: string | null;
  role: BoardRole;
  kind: PersonKind;
};

/**
 * Opens a board for a member. A key stands for one person on one board: the same session gets the same one each time,
 * since it is made from the session's token and kept nowhere. It ends with the session, or with the person's access.
 */
export function openBoard(member: Member, boardId: string, token: string): OpenedBoard {
  const { organizationId, sessionId } = member;
  if (!settingsOf(organizationId).lumra) {
    throw new Refusal(403, 'switched_off', 'Lumra is switched off in this vavado.');
  }
  return write(() => {
    const personId = personFor(member, boardId);
    const key = createHmac('sha256', token).update(`board:${personId}`).digest('base64url');
    run(
      sql`insert into boardKeys (hash, personId, sessionId) values (${hashOf(key)}, ${personId}, ${sessionId})
          on conflict do nothing`,
    );
    return { key, boardId };
  });
}

function personFor({ membershipId, role }: Member, boardId: string): string {
  const known = get<{ id: string; removedAt: string | null }>(
    sql`select id, removedAt from boardPeople where boardId = ${boardId} and membershipId = ${membershipId}`,
  );
  if (known?.removedAt) throw new Refusal(403, 'removed', 'The host took you off the board.');
  return known?.id ?? addPerson(boardId, membershipId, role === 'read_only' ? 'viewer' : 'editor');
}

/** Part of a write: a member of the organization comes to a board. */
export function addPerson(boardId: string, membershipId: string, role: BoardRole): string {
  const people = get<{ count: number }>(
    sql`select count(*) as count from boardPeople where boardId = ${boardId}`,
  );
  const id = randomUUID();
  insert('boardPeople', { id, boardId, membershipId, role, kind: 'member', colour: people?.count ?? 0 });
  return id;
}

const hashOf = (key: string) => createHash('sha256').update(key).digest('hex');

/** Members are people who are in the organization now, and not its guests. */
const isStillThere = sql`removedAt is null and (membershipId is null
    or exists (select 1 from members where members.id = membershipId and not guest))`;

export function personOfKey(key: string): OnBoard {
  const person = get<OnBoard>(
    sql`select boardPeople.id as personId, boardId, organizationId, sessionId, role, kind
        from boardKeys join boardPeople on boardPeople.id = personId join boards on boards.id = boardId
        where hash = ${hashOf(key)} and ${isStillThere}`,
  );
  if (!person) throw new Refusal(403, 'no_board', 'You are no longer on this board');
  return person;
}

/** Everyone who has been on the board and may come back. */
export function peopleOf(boardId: string): Omit<BoardPerson, 'present' | 'me'>[] {
  return all(
    sql`select boardPeople.id, coalesce(displayName, name, '') as name, boardPeople.role, kind, colour
        from boardPeople left join memberships on memberships.id = membershipId
          left join users on users.id = userId
        where boardId = ${boardId} and ${isStillThere} order by boardPeople.rowid`,
  );
}

/** Where a member who leaves the organization was. */
export const placesOf = (membershipId: string): { personId: string; boardId: string }[] =>
  all(sql`select id as personId, boardId from boardPeople where membershipId = ${membershipId}`);
