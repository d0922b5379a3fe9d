import { createReadStream } from 'node:fs';
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { strFromU8, unzipSync } from 'fflate';
import { write } from '#server/core/database.ts';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import type { PdfCopy } from '#shared/records/files.ts';
import { convertedKinds, kindFromName } from '#shared/vocabulary/files.ts';
import { slideDeckKinds } from '#shared/vocabulary/presentations.ts';
import { copyOf, keepCopy } from './kept-copies.ts';
import { askForCopy, copyMaker, makingState } from './making.ts';
import { keepSpeakerNotes, readSpeakerNotes, speakerNotesOf } from './speaker-notes.ts';

const MOST_MS = 5 * 60_000;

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
    throw new Refusal(422, 'not_shown', 'This file could not be opened. Download it instead.');
  }
  return { status: 'pending' };
}

const pdf = copyMaker({
  name: 'pdf',
  program: 'soffice',
  without: 'Texts, tables and slides can only be downloaded: LibreOffice is not installed.',
  make: makePdf,
});

const underway = new Map<string, Promise<void>>();

/** Also for whoever wants nothing but to read the document. */
export function makePdf(file: StoredFile, signal: AbortSignal): Promise<void> {
  const making = underway.get(file.id) ?? convertAndKeep(file, signal);
  underway.set(file.id, making);
  return making.finally(() => underway.delete(file.id));
}

const convertAndKeep = (file: StoredFile, signal: AbortSignal): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    if (copyOf(file.id, 'pdf')) return;
    const isDeck = slideDeckKinds.includes(kindFromName(file.name));
    const [made, notes] = await Promise.all([
      convert(file, 'pdf', folder, signal),
      isDeck ? notesOf(file, folder, signal) : null,
    ]);
    if (notes) await note(() => keepSpeakerNotes(file.id, notes));
    // The program says that all is well even when it could not read the document; then there is nothing to keep.
    await onceThereIsRoom(() => keepCopy(file, 'pdf', { kind: 'pdf', content: createReadStream(made) }));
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

/** Answers where the document lies in its new form, if it could be read. */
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
  return join(results, `document.${to}`);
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
