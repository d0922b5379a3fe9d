/**
 * Boards that people draw on together.
 *
 * public/make-board.ts  begins one
 * people.ts             who is on a board, and the keys of their pages
 * coming.ts             how people come to a board; entrances.ts has its code and link
 * hosting.ts            what hosts decide for everyone
 * tvs.ts                screens that show a board without anybody signing in
 * finishing.ts          boards that are over, and the PDF of them; drawing/ draws it
 * new-board.ts          what a new board begins with
 * sibbo-boards.ts       those that Sibbo lays out; links.ts: their notes stand for tickets and tasks
 * changes.ts            takes in what people change; the rules are shared with the pages (`#shared/boards`)
 * live.ts               what open pages are told, and what people do right now
 * snapshot.ts           the whole board, for a page that opens it
 */

import { sql, whenWritten } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, refuseOtherSites, route, sessionToken } from '#server/core/routes.ts';
import { nextTurn } from '#server/core/turns.ts';
import type { BoardEvent } from '#shared/records/boards.ts';
import {
  batchHeadersRule,
  boardOpsRule,
  boardUploadRule,
  joinRule,
  presenceRule,
  streamQueryRule,
} from '#shared/rules/boards.ts';
import { uploadHeaders } from '#shared/rules/files.ts';
import { boardRow, visibleBoard, visibleBoards } from './boards.ts';
import { applyBatch, beginForgettingBatches } from './changes.ts';
import { joinBoard, openBoard } from './coming.ts';
import { closeBoardsOf, deleteBoard } from './delete-board.ts';
import { addDemoPicture, writeDemoBoards } from './demo.ts';
import { addReport, boardFile, readableBoardFiles } from './files.ts';
import { finishRoutes, keepFinishing } from './finishing.ts';
import { hostRoutes } from './hosting.ts';
import { keyedRoute } from './keyed-route.ts';
import { linkRoutes } from './links.ts';
import { listRoutes } from './list.ts';
import { changeReader, openBoardStream, takeOff, tellPresence } from './live.ts';
import { isLedBy, placesOf } from './people.ts';
import { peopleFor, tellPeople } from './present.ts';
import { makingBoard } from './sibbo-boards.ts';
import { snapshotFor } from './snapshot.ts';
import { boardTables } from './tables.ts';
import { boardFor } from './telling.ts';
import { pairingState, startPairing } from './tvs.ts';

/** Fifty strokes with as many points as one may have. */
const LARGEST_BATCH = 8 * 1024 * 1024;

export const domain: Domain = {
  name: 'boards',
  after: ['people', 'settings', 'file-records', 'tickets', 'chat', 'work'],
  tables: boardTables,
  places: { lumra: visibleBoard },
  start: () => {
    beginForgettingBatches();
    return keepFinishing();
  },
  demo: writeDemoBoards,
  demoFiles: addDemoPicture,
  readableFiles: readableBoardFiles,
  exports: {
    Boards: (reader) =>
      sql`select boards.title as board, boardPages.title as page, kind, item ->> '$.data.text' as text
          from boards join boardPages on boardPages.boardId = boards.id
            left join boardItems on boardItems.boardId = boards.id and pageId = boardPages.id
              and not deleted and item ->> '$.data.text' <> ''
          where ${visibleBoards(reader)} order by boards.createdAt, position`,
    'Numbers on boards': (reader) =>
      sql`select boards.title as board, item ->> '$.data.title' as card, item ->> '$.data.asOf' as asOf,
            line.value ->> '$.cells[0]' as line,
            item ->> ('$.data.columns[' || cell.key || '].name') as heading, cell.value as number
          from boards join boardItems on boardId = boards.id
            join json_each(item, '$.data.rows') as line join json_each(line.value, '$.cells') as cell
          where boardItems.kind = 'report' and not deleted and cell.key > 0 and ${visibleBoards(reader)}
            and (item ->> '$.data.visibility' <> 'hosts' or ${isLedBy(reader)})
          order by boards.createdAt, boardItems.rowid, line.key, cell.key`,
  },
  notExported: [
    'boardPeople',
    'boardKeys',
    'boardBatches',
    'boardEntrances',
    'boardLinks',
    'boardTaskLinks',
    'boardCrmTaskLinks',
  ],
  sibboActions: { 'board.make': makingBoard },
  atEnd: {
    organization: ({ organizationId }) => closeBoardsOf(organizationId),
    membership: ({ membershipId }) => {
      const places = placesOf(membershipId);
      whenWritten(() => {
        for (const { boardId, personId } of places) {
          takeOff(boardId, personId);
          tellPeople(boardId);
        }
      });
    },
    role: ({ membershipId }) => {
      const places = placesOf(membershipId);
      whenWritten(() => {
        for (const { boardId, personId, role } of places) {
          changeReader(boardId, personId, role);
          tellPeople(boardId);
        }
      });
    },
  },
  routes: [
    ...listRoutes,
    ...hostRoutes,
    ...finishRoutes,
    ...linkRoutes,
    route(
      'POST',
      '/boards/:board/open',
      { can: 'everyone', sees: { board: visibleBoard } },
      ({ member, board, request }) => openBoard(member, board.id, sessionToken(request) ?? ''),
    ),
    route(
      'DELETE',
      '/boards/:board',
      { can: 'everyone', sees: { board: visibleBoard } },
      ({ member, board }) => deleteBoard(member, board.id),
    ),

    openRoute('POST', '/api/j/join', async (request) => {
      await nextTurn();
      refuseOtherSites(request);
      return joinBoard(request, checked(joinRule, await readJson(request)));
    }),

    openRoute('POST', '/api/j/tv/start', async (request) => {
      await nextTurn();
      refuseOtherSites(request);
      return startPairing(request);
    }),
    openRoute('GET', '/api/j/tv/:pairKey', (_, { pairKey }) => pairingState(pairKey)),

    keyedRoute('GET', '/snapshot', {}, ({ person }) => {
      const headers = { 'content-type': 'application/json', 'cache-control': 'no-store' };
      return new Response(snapshotFor(person), { headers });
    }),
    keyedRoute('GET', '/stream', { query: streamQueryRule }, ({ person, query, request }) => {
      // A browser that reconnects by itself tells the newest in a header.
      const seq = Number(request.headers.get('last-event-id') ?? query.lastEventId);
      const { boardId } = person;
      const row = boardRow(boardId);
      const standing: BoardEvent[] = [
        { type: 'board', board: boardFor(person, row) },
        { type: 'people', people: peopleFor(boardId)(person) },
      ];
      return openBoardStream(person, { seq, now: row.seq, standing }, () => tellPeople(boardId));
    }),
    keyedRoute(
      'POST',
      '/ops',
      { body: boardOpsRule, maxBytes: LARGEST_BATCH, headers: batchHeadersRule },
      ({ person, body, headers }) => applyBatch(person, headers['x-batch-key'], body),
    ),
    keyedRoute('POST', '/live', { body: presenceRule }, ({ person, body }) => tellPresence(person, body)),
    keyedRoute(
      'POST',
      '/files',
      { query: boardUploadRule, headers: uploadHeaders },
      ({ person, headers, request }) => addReport(person, request, headers['x-file-name']),
    ),
    keyedRoute('GET', '/files/:fileId', {}, ({ person, path, request }) =>
      boardFile(request, person, path.fileId),
    ),
  ],
};
