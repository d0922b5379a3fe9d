/** How people come to a board: members open it in the app, everybody else by a code or a link of its hosts. */
import { createHmac, randomBytes } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, whenWritten, write } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { callerAddress, networkOf } from '#server/core/requests/callers.ts';
import { wrongCodes } from '#server/core/wrong-codes.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { JoinedBoard, OpenedBoard } from '#shared/records/boards.ts';
import type { BoardRole, VisitorMode } from '#shared/vocabulary/boards.ts';
import { boardRow } from './boards.ts';
import { boardBehind } from './entrances.ts';
import { limits } from './limits.ts';
import { changeReader, isPresentOn } from './live.ts';
import { addPerson, addTv, addVisitor, keepKey, roleNow } from './people.ts';
import { tellPeople } from './present.ts';
import { makeRoomForScreen } from './tvs.ts';

export function needLumra(organizationId: string): void {
  if (settingsOf(organizationId).lumra) return;
  throw new Refusal(403, 'switched_off', 'Lumra is switched off in this vavado.');
}

/**
 * Opens a board for a member. A key stands for one person on one board: the same session gets the same one each time,
 * since it is made from the session's token and kept nowhere. It ends with the session, or with the person's access.
 */
export function openBoard(member: Member, boardId: string, token: string): OpenedBoard {
  const { organizationId, sessionId } = member;
  needLumra(organizationId);
  return write(() => {
    const personId = personFor(member, boardId);
    const key = createHmac('sha256', token).update(`board:${personId}`).digest('base64url');
    keepKey(key, personId, sessionId);
    return { key, boardId };
  });
}

/** Part of a write: who a member is on a board. They come to it, if they were not there before. */
export function personFor({ membershipId, permissions }: Member, boardId: string): string {
  const known = get<{ id: string; removedAt: string | null }>(
    sql`select id, removedAt from boardPeople where boardId = ${boardId} and membershipId = ${membershipId}`,
  );
  // Otherwise nobody could ever finish the board.
  const isNeeded = permissions.includes('varno.manage') && !hasHost(boardId);
  if (known?.removedAt && !isNeeded) throw new Refusal(403, 'removed', 'The host took you off the board.');
  const personId = known?.id ?? addPerson(boardId, membershipId, 'editor');
  if (isNeeded) {
    run(sql`update boardPeople set role = 'host', removedAt = null where id = ${personId}`);
    whenWritten(() => {
      changeReader(boardId, personId, 'host');
      tellPeople(boardId);
    });
  }
  return personId;
}

/** Visitors may be made hosts too, but they see no host controls. */
const hasHost = (boardId: string): boolean =>
  get(
    sql`select 1 from boardPeople join members on members.id = membershipId
        where boardId = ${boardId} and ${roleNow} = 'host' and removedAt is null`,
  ) !== undefined;

export const VISITOR_ROLES: Record<Exclude<VisitorMode, 'off'>, BoardRole> = {
  watch: 'viewer',
  notes: 'notes',
  edit: 'editor',
};

/** A whole school may come from one network. */
const wrong = wrongCodes(300);

/** `tv`: a screen on a wall, which only shows the board. */
type Joining = { key: string; name: string; clientKey?: string | undefined; tv?: boolean | undefined };

/**
 * Somebody without an account comes. Their page brings a `clientKey` of its own, from which their key is made: when the
 * answer is lost, the same page gets the same person again.
 */
export function joinBoard(
  request: Request,
  { key: entrance, name, clientKey, tv = false }: Joining,
): JoinedBoard {
  const caller = networkOf(callerAddress(request) ?? '');
  wrong.refuseGuessing(caller);
  const boardId = boardBehind(entrance);
  if (!boardId) {
    wrong.note(caller);
    throw notFound('This code or link does not work any more. Ask the host for a new one.');
  }
  const { organizationId, visitorMode } = boardRow(boardId);
  if (visitorMode === 'off' || !settingsOf(organizationId).lumra) {
    throw new Refusal(403, 'closed', 'This board is not open to visitors right now.');
  }
  const key = createHmac('sha256', clientKey ?? randomBytes(32))
    .update(`visitor:${boardId}`)
    .digest('base64url');
  write(() => {
    if (get(sql`select 1 from boardKeys where hash = ${hashOf(key)}`)) return;
    if (tv) makeRoomForScreen(boardId);
    else makeRoomFor(boardId);
    keepKey(key, tv ? addTv(boardId, null) : addVisitor(boardId, name, VISITOR_ROLES[visitorMode]), null);
  });
  return { key, board: { id: boardId } };
}

/** Part of a write: on a board that many have joined over the months, those who came first and are away leave it. */
function makeRoomFor(boardId: string): void {
  const visitors = all<{ id: string }>(
    sql`select id from boardPeople
        where boardId = ${boardId} and kind = 'visitor' and removedAt is null order by rowid`,
  );
  if (visitors.length < limits.visitors) return;
  const isPresent = isPresentOn(boardId);
  const away = visitors.find(({ id }) => !isPresent(id));
  if (!away) throw new Refusal(409, 'full', 'So many people are on this board that nobody else can join.');
  run(sql`update boardPeople set removedAt = ${now()} where id = ${away.id}`);
}
