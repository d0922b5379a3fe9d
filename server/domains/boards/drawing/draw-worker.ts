/** Paints boards as the pages do, with the same painters and the same font, and makes a PDF of them. */
import { fileURLToPath } from 'node:url';
import { parentPort } from 'node:worker_threads';
import { createCanvas, GlobalFonts } from '@napi-rs/canvas';
import sharp from 'sharp';
import { type PageDrawing, pagePicture } from '#shared/boards/export/page-picture.ts';
import { boardPdf } from '#shared/boards/export/write-pdf.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { ToDraw } from './draw-board.ts';

/** The first names that painters ask for (`BOARD_FONT`): letters that one file lacks come from the next. */
const ALPHABETS = {
  'Hanken Grotesk Variable': 'latin',
  'Hanken Grotesk': 'latin-ext',
  'system-ui': 'vietnamese',
};

function registerFont(): void {
  for (const [family, alphabet] of Object.entries(ALPHABETS)) {
    for (const style of ['normal', 'italic'] as const) {
      const name = `@fontsource-variable/hanken-grotesk/files/hanken-grotesk-${alphabet}-wght-${style}.woff2`;
      GlobalFonts.registerFromPath(fileURLToPath(import.meta.resolve(name)), family, {
        weight: '100 900',
        style,
      });
    }
  }
}
// Fonts are registered for the whole process.
if (!GlobalFonts.has('Hanken Grotesk Variable')) registerFont();

async function pngOf(page: PageDrawing): Promise<Uint8Array> {
  const { width, height, paint } = pagePicture(page);
  const canvas = createCanvas(width, height);
  paint(canvas.getContext('2d'));
  // Without transparency it goes into the PDF as it is.
  const pixels = sharp(canvas.data(), { raw: { width, height, channels: 4 } }).removeAlpha();
  return pixels.png({ compressionLevel: 3 }).toBuffer();
}

let items: BoardItem[] = [];
const pictures: Promise<Uint8Array>[] = [];

parentPort?.on('message', (message: ToDraw) => {
  if ('items' in message) items.push(...message.items.map((item) => JSON.parse(item) as BoardItem));
  else if ('page' in message) {
    // One is packed while the next one is painted.
    pictures.push(pngOf({ ...message.page, items }));
    items = [];
  } else void finish(message.title);
});

async function finish(title: string): Promise<void> {
  parentPort?.postMessage(await boardPdf(title, await Promise.all(pictures)), []);
  parentPort?.close();
}
