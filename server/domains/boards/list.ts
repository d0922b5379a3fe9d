/** The boards of an organization. */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import type { BoardList, BoardSummary } from '#shared/records/boards.ts';
import { newBoardRule } from '#shared/rules/boards.ts';
import { presentOn } from './live.ts';
import { newBoard } from './new-board.ts';

export const listRoutes = [
  route('GET', '/boards', {}, ({ member }) => boardsFor(member)),
  route('POST', '/boards', { can: 'ticket.work', body: newBoardRule }, ({ member, body }) =>
    newBoard(member, body),
  ),
];

type Row = Pick<BoardSummary, 'id' | 'title' | 'format' | 'finishedAt' | 'updatedAt'> & { isHost: number };

function boardsFor({ organizationId, membershipId, permissions }: Member): BoardList {
  const rows = all<Row>(
    sql`select id, title, format, finishedAt, updatedAt,
          exists (select 1 from boardPeople where boardId = boards.id and membershipId = ${membershipId}
            and role = 'host' and removedAt is null) as isHost
        from boards where organizationId = ${organizationId} order by updatedAt desc, id`,
  );
  const boards = rows.map(
    ({ isHost, ...board }): BoardSummary => ({
      ...board,
      finished: board.finishedAt !== null,
      finishedByName: null,
      fromMeeting: false,
      peopleNow: presentOn(board.id),
      canManage: isHost === 1 || permissions.includes('varno.manage'),
      place: null,
      pdfWanted: false,
      pdfPosted: false,
      pdfProblem: null,
    }),
  );
  return { boards, limits: { openBoards: settings.openBoards } };
}
