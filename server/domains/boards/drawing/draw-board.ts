/** Draws a board as a PDF beside the server's other work. */
import { Worker } from 'node:worker_threads';
import { all, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { nextTurn } from '#server/core/turns.ts';
import { aboutPage, boardPeopleNames, type PageDrawing } from '#shared/boards/export/page-picture.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { type BoardRow, pagesOf, type Sight, withheldFrom } from '../boards.ts';
import { peopleOf } from '../people.ts';

/** A board that is full to the brim takes less. */
const PATIENCE_MS = 5 * 60_000;
/** Items that are read at once: nobody else is answered meanwhile. */
const AT_ONCE = 500;

/** `items`: as JSON, as they are stored. The page is whole once `page` comes, and the board once `title` does. */
export type ToDraw = { items: string[] } | { page: Omit<PageDrawing, 'items'> } | { title: string };

/** What somebody with this sight may see of it. */
export async function drawBoard(board: BoardRow, sight: Sight): Promise<Uint8Array> {
  const worker = new Worker(new URL('draw-worker.ts', import.meta.url));
  const timer = setTimeout(() => void worker.terminate(), PATIENCE_MS);
  const drawn = new Promise<Uint8Array>((resolve, reject) => {
    worker.once('message', resolve);
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The board could not be drawn.')));
  });
  try {
    await Promise.race([tellBoardTo(worker, board, sight), drawn]);
    return await drawn;
  } finally {
    clearTimeout(timer);
    void worker.terminate();
  }
}

async function tellBoardTo(worker: Worker, board: BoardRow, sight: Sight): Promise<void> {
  const tell = (message: ToDraw) => worker.postMessage(message, []);
  const pages = pagesOf(board.id);
  const people = peopleOf(board.id);
  for (const { id } of pages) {
    for (let after = 0; ; ) {
      await nextTurn();
      const rows = all<{ rowid: number; kind: string; item: string }>(
        sql`select rowid, kind, item from boardItems
            where boardId = ${board.id} and pageId = ${id} and not deleted and rowid > ${after}
            order by rowid limit ${AT_ONCE}`,
      );
      tell({ items: rows.map(({ kind, item }) => (kind === 'report' ? asSeen(item, sight, board) : item)) });
      if (rows.length < AT_ONCE) break;
      after = rows.at(-1)?.rowid ?? after;
    }
    tell({
      page: {
        ...aboutPage(board, pages, id),
        names: boardPeopleNames(people),
        today: new Date().toLocaleDateString(),
        website: settings.boardWebsite,
      },
    });
  }
  tell({ title: board.title });
}

const asSeen = (item: string, sight: Sight, { reportsVisibility }: BoardRow): string =>
  JSON.stringify(withheldFrom(sight, JSON.parse(item) as BoardItem, reportsVisibility));
