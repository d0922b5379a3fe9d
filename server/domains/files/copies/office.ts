/** Has LibreOffice turn documents into other ones. */
import { access, copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { runProgram } from '#server/core/files/programs.ts';

const MOST_MS = 5 * 60_000;

/** Answers where the document lies in its new form. In the same folder, one goes after the other. */
export async function convert(
  { path, kind }: { path: string; kind: string },
  to: 'pdf' | 'odp' | 'ods',
  { folder, signal }: { folder: string; signal: AbortSignal },
): Promise<string> {
  const profile = join(folder, 'profile');
  const results = join(folder, to);
  await mkdir(join(profile, 'user'), { recursive: true });
  await writeFile(join(profile, 'user', 'registrymodifications.xcu'), CAUTION);
  // A copy, whatever the program does to it.
  const document = join(folder, `document.${kind}`);
  await copyFile(path, document);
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
