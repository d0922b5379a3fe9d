/** The boards of an organization. */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { conversationsAmong } from '#server/domains/chat/public/conversation.ts';
import type { BoardList, BoardSummary } from '#shared/records/boards.ts';
import { newBoardRule } from '#shared/rules/boards.ts';
import { type BoardRow, finishOf, visibleBoards } from './boards.ts';
import { presentOn } from './live.ts';
import { newBoard } from './new-board.ts';
import { isLedBy } from './people.ts';

/**
 * Lists the boards that a member may see, and begins new ones for those with the permission to
 * work on tickets. The list joins stored rows with what is only known in memory, the number of
 * people present, and with the conversations that finished boards were sent to.
 */
export const listRoutes = [
  route('GET', '/boards', {}, ({ member }) => boardsFor(member)),
  route('POST', '/boards', { can: 'ticket.work', body: newBoardRule }, ({ member, body }) =>
    newBoard(member, body),
  ),
];

/**
 * SQLite has no booleans, so isHost and fromMeeting arrive as 0 or 1. The fields taken from
 * BoardRow are raw material and do not go out as they are.
 */
type Row = Pick<BoardSummary, 'id' | 'title' | 'format' | 'finishedAt' | 'finishedByName' | 'updatedAt'> &
  Pick<BoardRow, 'pdf' | 'finishTo' | 'draftOf'> & { isHost: number; fromMeeting: number };

function boardsFor(member: Member): BoardList {
  const { permissions } = member;
  // Left joins, because a board that nobody has finished has no finishedById and must still be
  // listed. The id settles the order of boards with the same updatedAt.
  const rows = all<Row>(
    sql`select boards.id, title, format, finishedAt, displayName as finishedByName, updatedAt, pdf, finishTo, draftOf, fromMeeting,
          ${isLedBy(member)} as isHost
        from boards left join memberships on memberships.id = finishedById left join users on users.id = userId
        where ${visibleBoards(member)} order by updatedAt desc, boards.id`,
  );
  // A conversation is looked up only when a board has both a target and a PDF.
  const sent = rows.flatMap(({ finishTo, pdf }) => (finishTo && pdf ? [finishTo] : []));
  // Several boards may have gone to one conversation, so ids are asked for once. A channel titled
  // general is shown as #general. Conversations that do not come back for this member leave the
  // place null.
  const places = new Map(
    conversationsAmong(member, [...new Set(sent)]).map(({ id, kind, title }) => [
      id,
      { name: kind === 'channel' ? `#${title}` : title, conversationId: id },
    ]),
  );
  // Takes the raw columns out before spreading the rest, so that finishTo and draftOf do not reach
  // the page.
  const boards = rows.map(
    ({ isHost, pdf, finishTo, draftOf, fromMeeting, ...board }): BoardSummary => ({
      ...board,
      draft: draftOf !== null,
      finished: board.finishedAt !== null,
      fromMeeting: fromMeeting === 1,
      peopleNow: presentOn(board.id),
      canManage: isHost === 1 || permissions.includes('varno.manage'),
      place: places.get(finishTo ?? '') ?? null,
      ...finishOf(pdf),
    }),
  );
  return { boards, limits: { openBoards: settings.openBoards } };
}
