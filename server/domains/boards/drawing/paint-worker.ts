/** Paints a page of a board as the app does, with the same painters and the same font. */
import { fileURLToPath } from 'node:url';
import { parentPort } from 'node:worker_threads';
import { createCanvas, GlobalFonts } from '@napi-rs/canvas';
import sharp from 'sharp';
import { type PageDrawing, pagePicture } from '#shared/boards/export/page-picture.ts';
import type { BoardItem } from '#shared/records/boards.ts';

/** `items`: as JSON, as they are stored. */
export type ToPaint = Omit<PageDrawing, 'items'> & { items: readonly string[] };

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

async function pngOf(page: PageDrawing): Promise<Uint8Array<ArrayBuffer>> {
  const { width, height, paint } = pagePicture(page);
  const canvas = createCanvas(width, height);
  paint(canvas.getContext('2d'));
  // Without transparency it goes into the PDF as it is.
  const pixels = sharp(canvas.data(), { raw: { width, height, channels: 4 } }).removeAlpha();
  return Uint8Array.from(await pixels.png({ compressionLevel: 3 }).toBuffer());
}

async function paint({ items, ...page }: ToPaint): Promise<void> {
  const png = await pngOf({ ...page, items: items.map((item) => JSON.parse(item) as BoardItem) });
  parentPort?.postMessage(png, [png.buffer]);
}

// What fails ends the thread, and whoever waits for it hears why.
parentPort?.on('message', (page: ToPaint) => void paint(page));
