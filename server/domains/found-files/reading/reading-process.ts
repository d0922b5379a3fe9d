/**
 * Reads a text or a PDF in a process of its own: it comes from a stranger, and may keep a computer busy for minutes. All memory that
 * this takes is free again afterwards.
 */
import { closeSync, openSync, readFileSync, readSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createCanvas } from '@napi-rs/canvas';
import { getDocument, type PDFPageProxy, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { answerTask } from '#server/core/files/own-process.ts';
import { decodeText } from '#shared/texts/text-table.ts';
import { keptText, MOST_LETTERS } from './kept-text.ts';
import type { ReadingTask, ReadPdf, ReadText } from './reading-task.ts';

/** A page number is no text. */
const FEW_LETTERS = 20;
const MOST_TEXT_BYTES = 4 * 1024 * 1024;

const data = (folder: string) =>
  join(dirname(fileURLToPath(import.meta.resolve('pdfjs-dist/package.json'))), folder, '/');
const openPdf = (path: string) =>
  getDocument({
    data: new Uint8Array(readFileSync(path)),
    verbosity: VerbosityLevel.ERRORS,
    cMapUrl: data('cmaps'),
    standardFontDataUrl: data('standard_fonts'),
    wasmUrl: data('wasm'),
    iccUrl: data('iccs'),
  }).promise;

async function readPdf(path: string): Promise<ReadPdf> {
  const pdf = await openPdf(path);
  const pages: string[] = [];
  const pictures: number[] = [];
  let left = MOST_LETTERS;
  for (let number = 1; number <= pdf.numPages && left > 0; number += 1) {
    // All at once they would take all the memory.
    const text = await textOf(await pdf.getPage(number));
    if (text.replaceAll(/\s/g, '').length < FEW_LETTERS) pictures.push(number);
    pages.push(text);
    left -= text.length;
  }
  return { ...keptText(pages.join('\n')), pictures };
}

async function textOf(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  const typed = typedInto((await page.getAnnotations()) as FormField[]);
  page.cleanup();
  const printed = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
  return [printed, ...typed].join('\n');
}

type FormField = { fieldType?: string | null; fieldValue?: unknown; password?: boolean };

/** What somebody wrote into the fields of a form, or chose there, is no part of its text. */
const typedInto = (fields: readonly FormField[]): string[] =>
  fields
    .filter(({ fieldType, password }) => (fieldType === 'Tx' || fieldType === 'Ch') && !password)
    .flatMap(({ fieldValue }) => fieldValue)
    .filter((value) => typeof value === 'string');

function beginningOf(path: string): Uint8Array {
  const file = openSync(path, 'r');
  try {
    const bytes = new Uint8Array(MOST_TEXT_BYTES);
    return bytes.subarray(0, readSync(file, bytes));
  } finally {
    closeSync(file);
  }
}

/** The last letter may be cut. */
const readText = (path: string): ReadText => keptText(decodeText(beginningOf(path), true));

async function draw({
  path,
  page: number,
  target,
  side,
}: Extract<ReadingTask, { kind: 'draw' }>): Promise<void> {
  const page = await (await openPdf(path)).getPage(number);
  const { width, height } = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: side / Math.max(width, height) });
  const canvas = createCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height));
  await page.render({ canvas, viewport }).promise;
  writeFileSync(target, canvas.toBuffer('image/png'));
}

await answerTask((task: ReadingTask) =>
  task.kind === 'draw' ? draw(task) : task.kind === 'pdf' ? readPdf(task.path) : readText(task.path),
);
