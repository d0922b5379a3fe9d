import { createReadStream } from 'node:fs';
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { write } from '#server/core/database.ts';
import { hasProgram, runProgram } from '#server/core/files/programs.ts';
import { pathOf, type StoredFile, withTemporaryFolder } from '#server/core/files.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import type { PdfCopy } from '#shared/records/files.ts';
import { convertedKinds, kindFromName } from '#shared/vocabulary/files.ts';
import { copyOf, keepCopy } from './kept-copies.ts';
import { askForCopy, copyMaker, makingState } from './making.ts';

const MOST_MS = 5 * 60_000;

/** How far the PDF of a text, a table or slides is. Who asks for the first time has it made. */
export async function preparePdf(file: StoredFile): Promise<PdfCopy> {
  if (copyOf(file.id, 'pdf')) return { status: 'ready' };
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
  make: (file, signal) =>
    withTemporaryFolder(async (folder) => {
      // A copy, whatever the program does to it.
      const document = join(folder, `document.${kindFromName(file.name)}`);
      await copyFile(pathOf(file.id), document);
      const profile = join(folder, 'profile');
      await mkdir(join(profile, 'user'), { recursive: true });
      await writeFile(join(profile, 'user', 'registrymodifications.xcu'), CAUTION);
      const parameters = [
        `-env:UserInstallation=${pathToFileURL(profile).href}`,
        '--headless',
        '--norestore',
        '--nolockcheck',
        '--convert-to',
        'pdf',
        '--outdir',
        folder,
        document,
      ];
      await runProgram('soffice', parameters, { most: MOST_MS, signal, folder });
      // The program says that all is well even when it could not read the document; then there is nothing to keep.
      const made = join(folder, 'document.pdf');
      await onceThereIsRoom(() => keepCopy(file, 'pdf', { kind: 'pdf', content: createReadStream(made) }));
    }),
});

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
