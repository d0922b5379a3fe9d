/**
 * Boards that people draw on together.
 *
 * public/make-board.ts  begins one
 * people.ts             who is on a board, and the keys of their pages
 * changes.ts            takes in what people change; the rules are shared with the pages (`#shared/boards`)
 * live.ts               what open pages are told, and what people do right now
 * snapshot.ts           the whole board, for a page that opens it
 */
import { run, sql, whenWritten, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route, sessionToken } from '#server/core/routes.ts';
import {
  batchHeadersRule,
  boardOpsRule,
  boardSettingsRule,
  presenceRule,
  streamQueryRule,
} from '#shared/rules/boards.ts';
import { boardRecord, boardRow, visibleBoard } from './boards.ts';
import { applyBatch, keepForgettingBatches } from './changes.ts';
import { deleteBoard } from './delete-board.ts';
import { addDemoPicture, writeDemoBoards } from './demo.ts';
import { boardPicture, readableBoardFiles } from './files.ts';
import { hostViewOf, openBoardStream, takeOff, tellBoard, tellPresence } from './live.ts';
import { openBoard, personOfKey, placesOf } from './people.ts';
import { tellPeople } from './present.ts';
import { snapshotFor } from './snapshot.ts';
import { boardTables } from './tables.ts';

/** Fifty strokes with as many points as one may have. */
const LARGEST_BATCH = 8 * 1024 * 1024;

/** Members, visitors and screens on a wall all use the same pages. */
const keyedRoute = keyedRoutes('/api/j', personOfKey);

export const domain: Domain = {
  name: 'boards',
  after: ['people', 'settings', 'file-records', 'tickets'],
  tables: boardTables,
  start: keepForgettingBatches,
  demo: writeDemoBoards,
  demoFiles: addDemoPicture,
  readableFiles: readableBoardFiles,
  exports: {
    Boards: (organizationId) =>
      sql`select boards.title as board, boardPages.title as page, kind, item ->> '$.data.text' as text
          from boards join boardPages on boardPages.boardId = boards.id
            left join boardItems on boardItems.boardId = boards.id and pageId = boardPages.id
              and not deleted and item ->> '$.data.text' <> ''
          where organizationId = ${organizationId} order by boards.createdAt, position`,
  },
  atEnd: {
    membership: ({ membershipId }) => {
      const places = placesOf(membershipId);
      whenWritten(() => {
        for (const { boardId, personId } of places) takeOff(boardId, personId);
      });
    },
  },
  routes: [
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

    keyedRoute('GET', '/snapshot', {}, ({ person }) => {
      const headers = { 'content-type': 'application/json', 'cache-control': 'no-store' };
      return new Response(snapshotFor(person), { headers });
    }),
    keyedRoute('GET', '/stream', { query: streamQueryRule }, ({ person, query, request }) => {
      // A browser that reconnects by itself tells the newest in a header.
      const seq = Number(request.headers.get('last-event-id') ?? query.lastEventId);
      const now = boardRow(person.boardId).seq;
      return openBoardStream(person, { seq, now }, () => tellPeople(person.boardId));
    }),
    keyedRoute(
      'POST',
      '/ops',
      { body: boardOpsRule, maxBytes: LARGEST_BATCH, headers: batchHeadersRule },
      ({ person, body, headers }) => applyBatch(person, headers['x-batch-key'], body),
    ),
    keyedRoute('POST', '/live', { body: presenceRule }, ({ person, body }) => tellPresence(person, body)),
    keyedRoute('PATCH', '/board', { body: boardSettingsRule }, ({ person, body }) => {
      if (person.role !== 'host') throw forbidden('You cannot do that on this board.');
      const { title, ...settings } = body;
      const { boardId } = person;
      write(() => {
        run(
          sql`update boards set title = coalesce(${title}, title),
                settings = json_patch(settings, ${JSON.stringify(settings)}) where id = ${boardId}`,
        );
        const board = boardRecord(boardRow(boardId), hostViewOf(boardId));
        whenWritten(() => tellBoard(boardId, () => ({ type: 'board', board })));
      });
    }),
    keyedRoute('GET', '/files/:fileId', {}, ({ person, path, request }) =>
      boardPicture(request, person.boardId, path.fileId),
    ),
  ],
};
