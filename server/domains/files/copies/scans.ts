/** Scans and faxes of several pages. They are shown as a PDF, made here from the pictures of its pages. */
import { join, resolve } from 'node:path';
import { get, sql, update, write } from '#server/core/database.ts';
import { inProcess } from '#server/core/files/own-process.ts';
import { pagesIn } from '#server/core/files/pictures.ts';
import { contentOf, pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { keepCopy } from './kept-copies.ts';
import { askForCopy, copyMaker } from './making.ts';
import type { ScanTask } from './scan-process.ts';

const MOST_MS = 5 * 60_000;
const MOST_MB = 512;

/**
 * It names no program and no `inGoodTime`, so a scan that is asked for begins as soon as its
 * organization has its turn.
 */
export const scanPdf = copyMaker({
  name: 'scan',
  make: (file, signal) =>
    withTemporaryFolder(async (folder) => {
      const task: ScanTask = { path: resolve(pathOf(file.id)), to: join(folder, 'scan.pdf') };
      await inProcess(new URL('scan-process.ts', import.meta.url), task, {
        signal,
        most: MOST_MS,
        mostMb: MOST_MB,
      });
      // `makeOne` waits for room only for makers with `inGoodTime`, so it is done here, around the
      // keeping alone. It is awaited inside the callback because the PDF lies in the temporary
      // folder.
      await onceThereIsRoom(() => keepCopy(file, 'pdf', { kind: 'pdf', content: contentOf(task.to) }));
    }),
});

/** Its pages are there soon after. */
export async function countPages(file: StoredFile): Promise<void> {
  const pages = await pagesIn(pathOf(file.id));
  if (pages < 2) return;
  // The number of pages and the request are one write, so neither is there without the other.
  write(() => {
    update('fileRecords', { pages }, sql`id = ${file.id}`);
    askForCopy(scanPdf, file.id);
  });
}

/**
 * A file of one page never got a number from `countPages`, and null is not more than 1.
 */
export const isScan = ({ id }: StoredFile): boolean =>
  get(sql`select 1 from fileRecords where id = ${id} and pages > 1`) !== undefined;
