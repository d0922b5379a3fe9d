/** Takes a board away as files. All of it is drawn beside the page, which goes on answering meanwhile. */
import { aboutPage, boardPeopleNames, type PageDrawing } from '#shared/boards/export/page-picture.ts';
import { sortPages } from '#shared/boards/items.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { numericDay } from '#web/foundation/format.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import type { BoardReader } from '../store/state.ts';

/** A page is whole once `page` comes. It is answered as a picture, or kept for the PDF that `title` asks for. */
export type ToExport =
  { items: BoardItem[] } | { page: Omit<PageDrawing, 'items'>; isAlone: boolean } | { title: string };
export type Exported = { blob: Blob | null };

type Board = ReturnType<BoardReader['getState']>;
type Tell = (message: ToExport) => void;

/** Handing over more at once would hold up the page. */
const AT_ONCE = 300;
const PATIENCE_MS = 3 * 60_000;

export const renderPagePng = (store: BoardReader, pageId: string): Promise<Blob> =>
  drawBeside((tell) => tellPage(store.getState(), pageId, true, tell));

export const renderBoardPdf = (store: BoardReader): Promise<Blob> =>
  drawBeside(async (tell) => {
    const state = store.getState();
    for (const { id } of sortPages(state.pages)) {
      await tellPage(state, id, false, tell);
    }
    tell({ title: state.board?.title ?? '' });
  });

async function tellPage(
  { board, pages, items, people }: Board,
  pageId: string,
  isAlone: boolean,
  tell: Tell,
): Promise<void> {
  const onPage = [...items.values()].filter((item) => !item.deleted && item.pageId === pageId);
  for (let first = 0; first < onPage.length; first += AT_ONCE) {
    tell({ items: onPage.slice(first, first + AT_ONCE) });
    // The page gets its turn.
    await sleep();
  }
  const about = aboutPage(board ?? { title: '', namesHidden: true }, sortPages(pages), pageId);
  const website = board?.limits.watermark ? board.limits.website : undefined;
  const today = numericDay(new Date());
  tell({ page: { ...about, names: boardPeopleNames(people), website, today }, isAlone });
}

async function drawBeside(work: (tell: Tell) => void | Promise<void>): Promise<Blob> {
  const worker = new Worker(new URL('./export-worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setTimeout> | undefined;
  const drawn = new Promise<Blob>((resolve, reject) => {
    const fail = () => reject(new UserError(translate('The picture could not be drawn.')));
    timer = setTimeout(fail, PATIENCE_MS);
    worker.addEventListener('error', fail);
    worker.addEventListener('message', ({ data: { blob } }: MessageEvent<Exported>) =>
      blob ? resolve(blob) : fail(),
    );
  });
  try {
    const [blob] = await Promise.all([drawn, work((message) => worker.postMessage(message, []))]);
    return blob;
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}
