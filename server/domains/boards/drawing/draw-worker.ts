/** Gathers a board page by page, has the pages painted, and makes a PDF of them. */
import { once } from 'node:events';
import { parentPort, Worker } from 'node:worker_threads';
import { atMost } from '#shared/at-most.ts';
import { boardPdf } from '#shared/boards/export/write-pdf.ts';
import type { ToDraw } from './draw-board.ts';
import type { ToPaint } from './paint-worker.ts';

/** A page takes a hundred megabytes while it is painted, and a board may have a thousand. */
const PAINTERS = 2;
const inTurn = atMost(PAINTERS);
const idle: Worker[] = [];

const painted = (page: ToPaint): Promise<Uint8Array> =>
  inTurn(async () => {
    const painter = idle.pop() ?? new Worker(new URL('paint-worker.ts', import.meta.url));
    const answer = once(painter, 'message');
    painter.postMessage(page, []);
    const [png] = (await answer) as [Uint8Array];
    idle.push(painter);
    return png;
  });

let items: string[] = [];
const pictures: Promise<Uint8Array>[] = [];

parentPort?.on('message', (message: ToDraw) => {
  if ('items' in message) items.push(...message.items);
  else if ('page' in message) {
    pictures.push(painted({ ...message.page, items }));
    items = [];
  } else void finish(message.title);
});

async function finish(title: string): Promise<void> {
  const pdf = await boardPdf(title, await Promise.all(pictures));
  parentPort?.postMessage(pdf, [pdf.buffer as ArrayBuffer]);
}
