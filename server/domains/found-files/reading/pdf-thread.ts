/** Reads a PDF in a thread of its own: it comes from a stranger, and may keep a computer busy for minutes. */
import { readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parentPort, workerData } from 'node:worker_threads';
import { createCanvas } from '@napi-rs/canvas';
import { getDocument, type PDFPageProxy, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';

export type PdfTask =
  /** Answers what stands there, and the pages that are only pictures. */
  | { kind: 'read'; path: string; mostLetters: number }
  /** Draws one page into a PNG. */
  | { kind: 'draw'; path: string; page: number; target: string; side: number };
export type PdfWords = { text: string; pictures: number[] };

/** A page number is no text. */
const FEW_LETTERS = 20;

const task = workerData as PdfTask;
const data = (folder: string) =>
  join(dirname(fileURLToPath(import.meta.resolve('pdfjs-dist/package.json'))), folder, '/');
const pdf = await getDocument({
  data: new Uint8Array(readFileSync(task.path)),
  verbosity: VerbosityLevel.ERRORS,
  cMapUrl: data('cmaps'),
  standardFontDataUrl: data('standard_fonts'),
  wasmUrl: data('wasm'),
  iccUrl: data('iccs'),
}).promise;

async function read(mostLetters: number): Promise<PdfWords> {
  const pages: string[] = [];
  const pictures: number[] = [];
  let left = mostLetters;
  for (let number = 1; number <= pdf.numPages && left > 0; number += 1) {
    // oxlint-disable-next-line no-await-in-loop -- all at once they would take all the memory
    const text = await textOf(await pdf.getPage(number));
    if (text.replaceAll(/\s/g, '').length < FEW_LETTERS) pictures.push(number);
    pages.push(text.slice(0, left));
    left -= text.length;
  }
  return { text: pages.join('\n'), pictures };
}

async function textOf(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  page.cleanup();
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
}

async function draw({ page: number, target, side }: Extract<PdfTask, { kind: 'draw' }>): Promise<void> {
  const page = await pdf.getPage(number);
  const { width, height } = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: side / Math.max(width, height) });
  const canvas = createCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height));
  await page.render({ canvas, viewport }).promise;
  writeFileSync(target, canvas.toBuffer('image/png'));
}

parentPort?.postMessage(task.kind === 'read' ? await read(task.mostLetters) : await draw(task), []);
