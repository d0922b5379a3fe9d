/** What the hosts of a board decide for everyone on it. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { postText } from '#server/domains/chat/public/post-text.ts';
import type { BoardShareState } from '#shared/records/boards.ts';
import {
  type BoardSettingsPatch,
  boardSettingsRule,
  pairTvRule,
  personRoleRule,
  type ShareSettings,
  shareSettingsRule,
  shareToRule,
  timerRule,
} from '#shared/rules/boards.ts';
import type { BoardRole, PersonKind, ReportVisibility } from '#shared/vocabulary/boards.ts';
import { boardRow, itemsWhere, type Sight, seesNumbers, visibleBoard } from './boards.ts';
import { VISITOR_ROLES } from './coming.ts';
import { changeEntrances, shareStateOf } from './entrances.ts';
import { keyedRoute } from './keyed-route.ts';
import { changeReader, changeSight, takeOff } from './live.ts';
import { giveRoleOnBoard, isGuestOfBoard, isHostOf, type OnBoard } from './people.ts';
import { tellPeople } from './present.ts';
import { tellOfBoard } from './telling.ts';
import { putOnTv } from './tvs.ts';

/**
 * Routes by which the hosts of a board steer it. Those made with keyedRoute come from the board's
 * own page, where the person behind the key already carries a role; those made with route come
 * from a signed-in member in the app, whose standing on the board has to be looked up. Each group
 * therefore has its own gate, needHost and needHostOf. Changes are made inside a write, and most
 * news for open pages is handed to whenWritten there. Settings from the board page and the visitor
 * mode from the share dialog both go through changeBoard, so they have the same effects on people.
 */
export const hostRoutes = [
  keyedRoute('PATCH', '/board', { body: boardSettingsRule }, ({ person, body }) => {
    needHost(person);
    write(() => changeBoard(person.boardId, body));
  }),
  keyedRoute('POST', '/timer', { body: timerRule }, ({ person, body: { seconds } }) => {
    needHost(person);
    // What is stored is the moment of the end, not the seconds left. A null clears the timer,
    // while 90 seconds become fromNow(90000).
    const timerEndsAt = seconds === null ? null : fromNow(seconds * 1000);
    write(() => {
      update('boards', { timerEndsAt }, sql`id = ${person.boardId}`);
      tellOfBoard(person.boardId);
    });
  }),
  keyedRoute('POST', '/tv', { body: pairTvRule }, ({ person, body }) => putOnTv(person, body.pairCode)),
  keyedRoute('POST', '/people/:personId/role', { body: personRoleRule }, ({ person, path, body }) => {
    needHost(person);
    // personAmong looks the person up inside the same write as the change, so the check and the
    // change see the same state of the board.
    write(() => changeRole(personAmong(person, path.personId), body.role));
  }),
  keyedRoute('POST', '/people/:personId/remove', {}, ({ person, path }) => {
    needHost(person);
    write(() => removePerson(personAmong(person, path.personId)));
  }),

  route(
    'POST',
    '/boards/:board/share',
    { can: 'everyone', sees: { board: visibleBoard }, body: shareSettingsRule },
    ({ member, board, body }) => share(member, board.id, body),
  ),
  route(
    'POST',
    '/boards/:board/share-to',
    { can: 'everyone', sees: { board: visibleBoard }, body: shareToRule },
    ({ member, board, body: { conversationId, ...attempt } }) => {
      // The route itself only requires that the member sees the board, so this comes before
      // anything is posted.
      needHostOf(member, board.id);
      postText(member, conversationId, boardLink(board.id), attempt);
    },
  ),
];

/** Its name and address, for a chat. */
export const boardLink = (boardId: string): string =>
  `${boardRow(boardId).title}\n${settings.url}/app/lumra/${boardId}`;

/**
 * The refusal has the same words for a wrong role, a finished board, a draft or oneself, so it
 * does not tell which rule applied.
 */
const notYours = () => forbidden('You cannot do that on this board.');

/**
 * A finished board refuses its hosts too. The role comes with the person, but finishedAt is read
 * anew for each request.
 */
function needHost({ role, boardId }: OnBoard): void {
  if (role !== 'host' || boardRow(boardId).finishedAt) throw notYours();
}

/** For requests that come from the app, and not from the board's own page. A draft is shared once it is approved. */
function needHostOf(member: Member, boardId: string): void {
  const { finishedAt, draftOf } = boardRow(boardId);
  if (!isHostOf(member, boardId) || finishedAt || draftOf) throw notYours();
}

/**
 * Part of a write. The settings here are the rest of the patch and hide the imported settings
 * within this function.
 */
function changeBoard(boardId: string, { title, ...settings }: BoardSettingsPatch): void {
  // Read before the update, because the old visibility and visitor mode are compared with the new
  // ones below.
  const before = boardRow(boardId);
  // JSON.stringify leaves out undefined fields and json_patch merges the others, so a patch with
  // only visitorMode keeps all other settings. A null in the patch would remove its key.
  run(
    sql`update boards set title = coalesce(${title}, title),
          settings = json_patch(settings, ${JSON.stringify(settings)}) where id = ${boardId}`,
  );
  tellOfBoard(boardId);
  const { visitorMode, namesHidden, reportsVisibility } = settings;
  if (reportsVisibility) showCardsTo(boardId, before.reportsVisibility, reportsVisibility);
  // Sending the mode that is already set must do nothing here: the loop gives every visitor the
  // role of the mode, and would undo roles that hosts gave to single visitors.
  if (visitorMode && visitorMode !== before.visitorMode) {
    const visitors = all<{ personId: string; kind: PersonKind }>(
      sql`select id as personId, kind from boardPeople
          where boardId = ${boardId} and ${isGuestOfBoard} and removedAt is null`,
    );
    for (const { personId, kind } of visitors) {
      // With 'off' their pages close, but removedAt stays empty, unlike in removePerson. In the
      // other modes only guests of the kind 'visitor' change their role; other guests keep theirs.
      if (visitorMode === 'off') whenWritten(() => takeOff(boardId, personId));
      else if (kind === 'visitor') changeRole({ boardId, personId }, VISITOR_ROLES[visitorMode]);
    }
  }
  // namesHidden is compared with undefined because false is a change as well.
  if (visitorMode || namesHidden !== undefined) whenWritten(() => tellPeople(boardId));
}

/** Part of a write: it decides about the cards that say nothing themselves. */
function showCardsTo(boardId: string, before: ReportVisibility, after: ReportVisibility): void {
  // Cards with a visibility of their own are left out, since the setting of the board does not
  // change what they show.
  const cards = itemsWhere(boardId, sql`kind = 'report' and item ->> '$.data.visibility' is null`);
  // Compares what a reader sees of each card under the old and the new setting. One card that
  // differs is enough for their pages to read the board anew; pages of readers without a
  // difference stay as they are.
  const isOtherFor = (reader: Sight) =>
    cards.some((card) => seesNumbers(reader, card, before) !== seesNumbers(reader, card, after));
  // changeSight also drops the remembered changes of the board, so it is not called when no card
  // depends on the setting.
  if (before !== after && cards.length > 0) whenWritten(() => changeSight(boardId, isOtherFor));
}

type Place = Pick<OnBoard, 'boardId' | 'personId'>;

/** Somebody else on the host's board. Nobody can take the board away from themselves by mistake. */
function personAmong({ boardId, personId: hostId }: OnBoard, personId: string): Place {
  if (personId === hostId) throw notYours();
  // The boardId in the condition keeps a host from reaching people of another board by their id.
  // Somebody already removed counts as not there.
  const isThere = get(
    sql`select 1 from boardPeople where id = ${personId} and boardId = ${boardId} and removedAt is null`,
  );
  if (!isThere) throw notFound('This person is not on the board any more.');
  return { boardId, personId };
}

/** Part of a write. */
function changeRole({ boardId, personId }: Place, role: BoardRole): void {
  // The stored role changes first. The open pages follow through changeReader, which swaps the
  // role they are served with and makes them reload if they become or stop being a host's.
  giveRoleOnBoard(personId, role);
  whenWritten(() => {
    changeReader(boardId, personId, role);
    tellPeople(boardId);
  });
}

/**
 * Part of a write: their pages close at once, and opening the board again from the list does not help. The screens that they
 * put the board on go with them: any browser can be one, and shows what members see.
 */
function removePerson({ boardId, personId }: Place): void {
  // Screens are found by broughtById, which holds the membership of whoever brought them. For a
  // person without a membership the subselect gives null, which equals nothing in SQL, so only
  // their own row is found.
  const removed = all<{ id: string }>(
    sql`select id from boardPeople where boardId = ${boardId} and removedAt is null and (id = ${personId}
          or broughtById = (select membershipId from boardPeople where id = ${personId}))`,
  );
  // The ids were collected first because the same list is needed after the write, when the query
  // would no longer find these rows.
  for (const { id } of removed) update('boardPeople', { removedAt: now() }, sql`id = ${id}`);
  whenWritten(() => {
    for (const { id } of removed) takeOff(boardId, id);
    tellPeople(boardId);
  });
}

function share(
  member: Member,
  boardId: string,
  { visitorMode, ...entrances }: ShareSettings,
): BoardShareState {
  needHostOf(member, boardId);
  return write(() => {
    // The visitor mode is split off from the entrances because changing it also changes roles or
    // closes pages, which changeBoard takes care of.
    if (visitorMode) changeBoard(boardId, { visitorMode });
    changeEntrances(boardId, entrances);
    // Read within the same write, so the answer already contains both changes.
    return shareStateOf(boardId);
  });
}
