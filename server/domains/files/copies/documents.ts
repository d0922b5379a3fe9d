import { access, copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { strFromU8, unzipSync } from 'fflate';
import { write } from '#server/core/database.ts';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { contentOf, pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import type { PdfCopy } from '#shared/records/files.ts';
import { convertedKinds, kindFromName } from '#shared/vocabulary/files.ts';
import { slideDeckKinds } from '#shared/vocabulary/presentations.ts';
import { copyOf, keepCopy } from './kept-copies.ts';
import { isLocked } from './locked.ts';
import { askForCopy, copyMaker, makingState } from './making.ts';
import { keepSpeakerNotes, readSpeakerNotes, speakerNotesOf } from './speaker-notes.ts';

const MOST_MS = 5 * 60_000;
/** Nearly all documents take less, also on a busy computer. */
export const QUICK_DOCUMENT_MS = 30_000;

/** How far the PDF of a text, a table or slides is. Who asks for the first time has it made. */
export async function preparePdf(file: StoredFile): Promise<PdfCopy> {
  if (copyOf(file.id, 'pdf')) {
    const notes = speakerNotesOf(file.id);
    return { status: 'ready', ...(notes && { notes }) };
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
    throw new Refusal(422, 'not_shown', 'This file could not be opened. Download it instead.');
  }
  return { status: 'pending' };
}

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
    const made = await convert(file, 'pdf', folder, signal);
    // One after the other: each takes the memory of the whole deck.
    const isDeck = slideDeckKinds.includes(kindFromName(file.name));
    const notes = isDeck ? await notesOf(file, folder, signal) : null;
    if (notes) await note(() => keepSpeakerNotes(file.id, notes));
    await onceThereIsRoom(() => keepCopy(file, 'pdf', { kind: 'pdf', content: contentOf(made) }));
  });

/** The PDF has nothing of them. Slides without notes can be shown all the same. */
async function notesOf(file: StoredFile, folder: string, signal: AbortSignal): Promise<string[] | null> {
  try {
    const deck = await readFile(await convert(file, 'odp', folder, signal));
    const { 'content.xml': content } = unzipSync(deck, { filter: ({ name }) => name === 'content.xml' });
    return content ? readSpeakerNotes(strFromU8(content)) : null;
  } catch (error) {
    if (signal.aborted) throw error;
    console.warn(`The notes of some slides could not be read. ${error}`);
    return null;
  }
}

/** Answers where the document lies in its new form. */
async function convert(
  file: StoredFile,
  to: 'pdf' | 'odp',
  within: string,
  signal: AbortSignal,
): Promise<string> {
  const folder = join(within, to);
  const profile = join(folder, 'profile');
  const results = join(folder, 'made');
  await mkdir(join(profile, 'user'), { recursive: true });
  await writeFile(join(profile, 'user', 'registrymodifications.xcu'), CAUTION);
  // A copy, whatever the program does to it.
  const document = join(folder, `document.${kindFromName(file.name)}`);
  await copyFile(pathOf(file.id), document);
  const parameters = [
    `-env:UserInstallation=${pathToFileURL(profile).href}`,
    '--headless',
    '--norestore',
    '--nolockcheck',
    '--convert-to',
    to,
    '--outdir',
    results,
    document,
  ];
  await runProgram('soffice', parameters, { most: MOST_MS, signal, folder });
  const made = join(results, `document.${to}`);
  // The program says that all is well also when it could not read the document.
  await access(made).catch(() => {
    throw new Error('LibreOffice cannot read it.');
  });
  return made;
}

const caution = (name: string, value: string | number) =>
  `<item oor:path="/org.openoffice.Office.Common/Security/Scripting">
    <prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop>
  </item>`;

/** Documents come from strangers: they get no file of this computer, no address of its network, and run nothing. */
const CAUTION = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
  ${caution('BlockUntrustedRefererLinks', 'true')}
  ${caution('DisableMacrosExecution', 'true')}
  ${caution('MacroSecurityLevel', 3)}
</oor:items>
`;
