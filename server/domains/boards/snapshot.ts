/** The whole board, for a page that opens it. */
import { all, sql } from '#server/core/database.ts';
import type { BoardItem, BoardMe, BoardSnapshot } from '#shared/records/boards.ts';
import { boardRow, pagesOf, withheldFrom } from './boards.ts';
import type { OnBoard } from './people.ts';
import { peopleFor } from './present.ts';
import { boardFor } from './telling.ts';

/** Enough for what a page may have sent without an answer. */
const RECEIVED = 50;

/** As JSON: the items are stored so, and reading 10,000 of them would take most of the time. */
export function snapshotFor(reader: OnBoard): string {
  const { boardId, personId, role, kind } = reader;
  const row = boardRow(boardId);
  const received = all<{ key: string }>(
    sql`select key from boardBatches where personId = ${personId} order by seq desc limit ${RECEIVED}`,
  );
  const me: BoardMe = { personId, role, kind };
  const rest: Omit<BoardSnapshot, 'items'> = {
    board: boardFor(reader, row),
    pages: pagesOf(boardId),
    people: peopleFor(boardId)(reader),
    me,
    seq: row.seq,
    received: received.map(({ key }) => key),
  };
  const items = all<{ kind: string; item: string }>(
    sql`select kind, item from boardItems where boardId = ${boardId} order by rowid`,
  );
  const texts = items.map(({ kind, item }) =>
    kind === 'report'
      ? JSON.stringify(withheldFrom(reader, JSON.parse(item) as BoardItem, row.reportsVisibility))
      : item,
  );
  return `${JSON.stringify(rest).slice(0, -1)},"items":[${texts.join(',')}]}`;
}
