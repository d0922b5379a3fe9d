import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { get, sql, write } from '#server/core/database.ts';
import { inProcess } from '#server/core/files/own-process.ts';
import { hasProgram } from '#server/core/files/programs.ts';
import { contentOf, pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { wordsIn } from '#server/core/words.ts';
import type { Language } from '#shared/languages.ts';
import type { PdfCopy } from '#shared/records/files.ts';
import { convertedKinds, kindFromName, kindGroup } from '#shared/vocabulary/files.ts';
import { slideDeckKinds } from '#shared/vocabulary/presentations.ts';
import { wordKey } from '#shared/words.ts';
import { copyOf, keepCopy } from './kept-copies.ts';
import { isLocked } from './locked.ts';
import { askForCopy, copyMaker, makingState } from './making.ts';
import { convert } from './office.ts';
import { isScan, scanPdf } from './scans.ts';
import type { SheetTask } from './sheet-task.ts';
import { keepSpeakerNotes, readSpeakerNotes, speakerNotesOf } from './speaker-notes.ts';

/** Nearly all documents take less, also on a busy computer. */
export const QUICK_DOCUMENT_MS = 30_000;
const SHEET_MS = 2 * 60_000;
const SHEET_MB = 768;

/** How far the PDF of a text, a table or slides is. Who asks for the first time has it made. */
export async function preparePdf(file: StoredFile): Promise<PdfCopy> {
  if (copyOf(file.id, 'pdf')) {
    const notes = speakerNotesOf(file.id);
    return { status: 'ready', ...(notes && { notes }) };
  }
  if (isScan(file)) {
    if (makingState(scanPdf, file.id) === 'waiting') return { status: 'pending' };
    throw notShown();
  }
  if (!convertedKinds.includes(kindFromName(file.name))) throw notFound('This file has no pages to show.');
  if (!(await hasProgram('soffice'))) {
    throw new Refusal(
      422,
      'no_office',
      'This server cannot show documents, because LibreOffice is not installed on it. Download the file instead.',
    );
  }
  write(() => askForCopy(pdf, file.id));
  if (makingState(pdf, file.id) === 'failed') {
    if (await isLocked(pathOf(file.id))) {
      throw new Refusal(422, 'locked', 'This file is locked with a password. Download it to open it.');
    }
    throw notShown();
  }
  return { status: 'pending' };
}

const notShown = () => new Refusal(422, 'not_shown', 'This file could not be opened. Download it instead.');

const pdf = copyMaker({
  name: 'pdf',
  program: 'soffice',
  without: 'Texts, tables and slides can only be downloaded: LibreOffice is not installed.',
  quickMs: QUICK_DOCUMENT_MS,
  make: makePdf,
});

const underway = new Map<string, Promise<void>>();

/** Also for whoever wants nothing but to read the document. */
export async function makePdf(file: StoredFile, signal: AbortSignal): Promise<void> {
  const ended = new Promise((resolve) => signal.addEventListener('abort', resolve));
  // Whoever is at it already may be stopped before it is done.
  while (underway.has(file.id) && !signal.aborted) {
    await Promise.race([underway.get(file.id)?.catch(() => {}), ended]);
  }
  signal.throwIfAborted();
  const making = convertAndKeep(file, signal).finally(() => underway.delete(file.id));
  underway.set(file.id, making);
  await making;
}

const convertAndKeep = (file: StoredFile, signal: AbortSignal): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    if (copyOf(file.id, 'pdf')) return;
    const made = await printed(file, folder, signal);
    // One after the other: each takes the memory of the whole deck.
    const isDeck = slideDeckKinds.includes(kindFromName(file.name));
    const notes = isDeck ? await notesOf(file, folder, signal) : null;
    if (notes) await note(() => keepSpeakerNotes(file.id, notes));
    await onceThereIsRoom(() => keepCopy(file, 'pdf', { kind: 'pdf', content: contentOf(made) }));
  });

const documentOf = ({ id, name }: StoredFile) => ({ path: pathOf(id), kind: kindFromName(name) });

/** Answers where its PDF lies. */
async function printed(file: StoredFile, folder: string, signal: AbortSignal): Promise<string> {
  const document = documentOf(file);
  const running = { folder, signal };
  if (kindGroup(document.kind) !== 'sheet') return convert(document, 'pdf', running);
  // As it is, a wide table would be cut between pages, and one that is a text would lose what it takes for numbers.
  const isText = document.kind === 'csv';
  const path = isText ? resolve(document.path) : await convert(document, 'ods', running);
  const kind = isText ? 'fods' : 'ods';
  const sheet = { path: join(folder, `sheet.${kind}`), kind };
  const task: SheetTask = {
    kind: isText ? 'text' : 'workbook',
    path,
    to: sheet.path,
    more: await moreWords(file),
  };
  await inProcess(new URL('sheet-process.ts', import.meta.url), task, {
    signal,
    most: SHEET_MS,
    mostMb: SHEET_MB,
  });
  return convert(sheet, 'pdf', running);
}

/** In the language of most who work there: all of them read the same pages. */
async function moreWords({ organizationId }: StoredFile): Promise<string> {
  const most = get<{ language: Language }>(
    sql`select coalesce(users.language, deviceLanguage) as language from members join users on users.id = userId
        where organizationId = ${organizationId} and coalesce(users.language, deviceLanguage) is not null
        group by 1 order by count(*) desc`,
  );
  const say = await wordsIn(most?.language ?? 'en');
  return say(wordKey('The file has more rows. Download it to see them all.'));
}

/** The PDF has nothing of them. Slides without notes can be shown all the same. */
async function notesOf(file: StoredFile, folder: string, signal: AbortSignal): Promise<string[] | null> {
  try {
    const deck = await readFile(await convert(documentOf(file), 'odp', { folder, signal }));
    const { 'content.xml': content } = unzipSync(deck, { filter: ({ name }) => name === 'content.xml' });
    return content ? readSpeakerNotes(strFromU8(content)) : null;
  } catch (error) {
    if (signal.aborted) throw error;
    console.warn(`The notes of some slides could not be read. ${error}`);
    return null;
  }
}
