/**
 * Reads what stands in files. Each waits in the queue of the files' other copies, from the moment in which it first goes with a
 * message. Texts are read soon; pictures, scans and large files wait for the night.
 */

import { writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { fromNow, nowInMs } from '#server/core/clock.ts';
import { all, anyOf, type Sql, sql, update, write } from '#server/core/database.ts';
import { clockTimeAt } from '#server/core/days.ts';
import { inProcess } from '#server/core/files/own-process.ts';
import { pictureWithin } from '#server/core/files/pictures.ts';
import { pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { note } from '#server/core/no-room.ts';
import { onLoopback } from '#server/core/settings.ts';
import {
  askForCopy,
  copyMaker,
  copyOf,
  makePdf,
  QUICK_DOCUMENT_MS,
} from '#server/domains/files/public/copies.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { kindFromName, kindGroup, PICTURE_KINDS } from '#shared/vocabulary/files.ts';
import { fileSearchLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { keptText } from './kept-text.ts';
import { READ_SIDE, readPicture } from './picture-words.ts';
import type { ReadingTask, ReadPdf, ReadText } from './reading-task.ts';

/** Signs and signatures under e-mails. */
const SMALL_PICTURE_BYTES = 6 * 1024;
/** Of a scan: each takes a computer seconds. */
const MOST_SCANNED = 100;
const READING_MS = 2 * 60_000;
const READING_MB = 768;

/** Of these a PDF is read. */
const DOCUMENTS: readonly ReturnType<typeof kindGroup>[] = ['text', 'sheet', 'slides'];

const NIGHT = { from: '21:00', to: '06:00' };

/**
 * Where it is night. What has waited for a whole day does not wait any longer: the server may be switched off at night. On a computer
 * of one's own there is nobody else to be kept waiting.
 */
function atNight(): Sql {
  if (onLoopback()) return sql`true`;
  const organizations = all<{ id: string; timezone: string }>(sql`select id, timezone from organizations`);
  const sleeping = organizations.filter(({ timezone }) => {
    const time = clockTimeAt(nowInMs(), timezone).slice(11);
    return time >= NIGHT.from || time < NIGHT.to;
  });
  const longAgo = sql`askedAt < ${fromNow(-DAY_MS)}`;
  if (sleeping.length === 0) return longAgo;
  return sql`(organizationId in ${anyOf(sleeping.map(({ id }) => id))} or ${longAgo})`;
}

const soon = (): Sql => sql`(size <= ${limits.bytes} or ${atNight()})`;

/** A condition on `fileCopies`. */
export const waitsToBeRead: Sql = sql`copy like '%words' and state = 'waiting'`;

/** It begins here with all of them: their names tell what they need. */
copyMaker({
  name: 'words',
  inGoodTime: soon,
  quickMs: QUICK_DOCUMENT_MS,
  make: async (file, signal) => {
    const kind = kindFromName(file.name);
    if (kind === 'txt' || kind === 'csv') {
      await keepText(file, await askReader<ReadText>({ kind: 'text', path: pathOf(file.id) }, signal));
    } else if (kind === 'pdf') await readPdf(file, file, signal);
    else if (DOCUMENTS.includes(kindGroup(kind))) write(() => askForCopy(documents, file.id));
    else if (PICTURE_KINDS.includes(kind) && file.size > SMALL_PICTURE_BYTES) {
      write(() => askForCopy(pictures, file.id));
    }
  },
});

const documents = copyMaker({
  name: 'document words',
  program: 'soffice',
  inGoodTime: soon,
  quickMs: QUICK_DOCUMENT_MS,
  make: async (file, signal) => {
    await makePdf(file, signal);
    const pdf = copyOf(file.id, 'pdf');
    if (pdf) await readPdf(file, pdf, signal);
  },
});

const pictures = copyMaker({
  name: 'picture words',
  program: 'tesseract',
  without: 'Words in pictures and scans are not found: tesseract-ocr is not installed.',
  inGoodTime: atNight,
  make: (file, signal) =>
    withTemporaryFolder(async (folder) => {
      const read = (name: string) =>
        readPicture(name, { folder, organizationId: file.organizationId, signal });
      if (PICTURE_KINDS.includes(kindFromName(file.name))) {
        // As this server wrote it anew: upright, and nothing that a stranger made reaches the program.
        const shown = copyOf(file.id, 'view');
        // A PNG of a photo takes twice the time, and eight times the room on the disk.
        const small = shown && (await pictureWithin(pathOf(shown.id), READ_SIDE, 'jpeg'));
        if (!small) return;
        await writeFile(join(folder, 'picture.jpg'), small);
        await keepPictureText(file, await read('picture.jpg'));
        return;
      }
      const path = pathOf(copyOf(file.id, 'pdf')?.id ?? file.id);
      const { pictures: scanned } = await askReader<ReadPdf>({ kind: 'pdf', path }, signal);
      const pages: string[] = [];
      for (const page of scanned.slice(0, MOST_SCANNED)) {
        const name = `page-${page}.png`;
        // One after the other, so that others have their part of the computer.
        await askReader({ kind: 'draw', path, page, target: join(folder, name), side: READ_SIDE }, signal);
        pages.push(await read(name));
      }
      await keepPictureText(file, pages.join('\n'));
    }),
});

/** `pdf`: the file itself, or its copy. */
async function readPdf(file: StoredFile, pdf: StoredFile, signal: AbortSignal): Promise<void> {
  const { pictures: scanned, ...read } = await askReader<ReadPdf>(
    { kind: 'pdf', path: pathOf(pdf.id) },
    signal,
  );
  await keepText(file, read);
  if (scanned.length > 0) write(() => askForCopy(pictures, file.id));
}

const askReader = <Answer>(task: ReadingTask, signal: AbortSignal): Promise<Answer> =>
  inProcess(
    new URL('reading-process.ts', import.meta.url),
    { ...task, path: resolve(task.path) },
    { signal, most: READING_MS, mostMb: READING_MB },
  );

/** Also where nothing stands. */
const keepText = ({ id }: StoredFile, { text, words }: ReadText): Promise<void> =>
  note(() => update('foundFiles', { text, words }, sql`fileId = ${id}`));

function keepPictureText({ id }: StoredFile, read: string): Promise<void> {
  const { text: pictureText, words: pictureWords } = keptText(read);
  return note(() => update('foundFiles', { pictureText, pictureWords }, sql`fileId = ${id}`));
}
