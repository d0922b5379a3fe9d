/** Makes this app the one that opens the links of a scheme. */
import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Only where it must be: the plainest of the system's openers takes quotes for a part of the name. */
const quoted = (word: string): string =>
  /^[\w/.+-]+$/.test(word) ? word : `"${word.replace(/["`$\\]/g, '\\$&')}"`;

/** Tells a Linux desktop which command opens the scheme's links. */
export function registerScheme(scheme: string, appName: string, command: string[]): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications');
  const file = `${appName.toLowerCase().replaceAll(' ', '-')}-links.desktop`;
  const entry = {
    Type: 'Application',
    Name: appName,
    Exec: [...command.map(quoted), '%u'].join(' '),
    MimeType: `x-scheme-handler/${scheme};`,
    NoDisplay: 'true',
  };
  const lines = Object.entries(entry).map(([name, value]) => `${name}=${value}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, file), ['[Desktop Entry]', ...lines, ''].join('\n'));
  return spawnSync('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`]).status === 0;
}
