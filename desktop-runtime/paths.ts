/** Where things of the app and of the person are on this system. */
import { mkdirSync, statSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';

type PathName = Parameters<Electron.App['getPath']>[0];

/**
 * Holds only what setPath was given. These entries win over the defaults, and defaults built on
 * them follow: with userData set to /data/x, logs becomes /data/x/logs.
 */
const chosen = new Map<string, string>();

export function getPath(name: PathName, appName: string): string {
  const path = chosen.get(name) ?? defaultPath(name, appName);
  // Asking for logs or crashDumps also comes through here, since their defaults call getPath for
  // userData; their own subfolders are not created. The mode applies only to folders made now.
  if (name === 'userData' || name === 'sessionData') mkdirSync(path, { recursive: true, mode: 0o700 });
  return path;
}

export function setPath(name: string, path: string): void {
  if (!isAbsolute(path)) throw new Error('Path must be absolute');
  // statSync itself throws when nothing is there, so a folder must exist before it can be chosen.
  if (!statSync(path).isDirectory()) throw new Error(`${path} is no folder`);
  chosen.set(name, path);
}

function defaultPath(name: PathName, appName: string): string {
  const home = homedir();
  switch (name) {
    case 'home':
      return home;
    case 'appData':
      // An empty XDG_CONFIG_HOME counts as unset, which ?? would not do.
      return process.env.XDG_CONFIG_HOME || join(home, '.config');
    case 'userData':
      return join(getPath('appData', appName), appName);
    case 'sessionData':
      return getPath('userData', appName);
    case 'temp':
      return tmpdir();
    case 'exe':
    case 'module':
      return process.execPath;
    case 'assets':
      return dirname(process.execPath);
    case 'logs':
      return join(getPath('userData', appName), 'logs');
    case 'crashDumps':
      return join(getPath('userData', appName), 'Crashpad');
    case 'desktop':
    case 'documents':
    case 'downloads':
    case 'music':
    case 'pictures':
    case 'videos':
    case 'recent':
      // Only the first letter changes: downloads gives Downloads in the home folder.
      return join(home, `${name[0]?.toUpperCase()}${name.slice(1)}`);
    default:
      throw new Error(`Failed to get '${name}' path`);
  }
}
