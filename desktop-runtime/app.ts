/** The app as a whole: its start, its end, its names and places, and what the system shows of it. */
import { EventEmitter, once } from 'node:events';
import { readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { emitPreventable } from './events.ts';
import { ownLocale, preferredLanguages } from './languages.ts';
import { registerScheme } from './link-schemes.ts';
import { getPath, setPath } from './paths.ts';
import { takeLock } from './single-instance.ts';

type PathName = Parameters<Electron.App['getPath']>[0];
type Package = { name?: string; productName?: string; version?: string };

/** Every window that is not closed yet, the oldest first. */
export const openWindows = new Set<Electron.BrowserWindow>();
export const focusedWindow = (): Electron.BrowserWindow | undefined =>
  [...openWindows].find((window) => window.isFocused());

/** What the nearest package file at or above the main script says. */
function readPackage(): Package {
  for (let folder = resolve(process.argv[1] ?? '.'); ; folder = dirname(folder)) {
    try {
      return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as Package;
    } catch {
      if (folder === dirname(folder)) return {};
    }
  }
}

const about = readPackage();

/** Tests name the folder to see what a packaged app does. */
const resources = process.env.DESKTOP_RUNTIME_RESOURCES;
if (resources) Object.defineProperty(process, 'resourcesPath', { value: resources });

class App extends EventEmitter implements Partial<Omit<Electron.App, keyof NodeJS.EventEmitter>> {
  /** A packaged app has its resources in a folder of their own. */
  readonly isPackaged = resources !== undefined;
  readonly name = about.productName ?? about.name ?? 'Electron';
  #ready = false;
  /** `closing` until every window has agreed to close, then `ending`. */
  #quitting: 'no' | 'closing' | 'ending' = 'no';

  getVersion = () => about.version ?? '0.0.0';
  getAppPath = () => dirname(resolve(process.argv[1] ?? '.'));
  getPath = (name: PathName) => getPath(name, this.name);
  setPath = setPath;

  getLocale = ownLocale;
  getPreferredSystemLanguages = preferredLanguages;

  /** What the system keeps for the app, for tests to read. */
  badgeCount = 0;
  loginItem: Electron.Settings = { openAtLogin: false };
  linkSchemes: Record<string, string[]> = {};
  userModelId = '';

  setBadgeCount(count = 0): boolean {
    this.badgeCount = count;
    return true;
  }
  setLoginItemSettings(settings: Electron.Settings): void {
    this.loginItem = settings;
  }
  getLoginItemSettings(): Electron.LoginItemSettings {
    const openAtLogin = this.loginItem.openAtLogin ?? false;
    return {
      openAtLogin,
      wasOpenedAtLogin: false,
      status: openAtLogin ? 'enabled' : 'not-registered',
      executableWillLaunchAtLogin: openAtLogin,
      launchItems: [],
    };
  }
  setAsDefaultProtocolClient(scheme: string, path = process.execPath, args: string[] = []): boolean {
    this.linkSchemes[scheme] = [path, ...args];
    return headless || registerScheme(scheme, this.name, [path, ...args]);
  }
  setAppUserModelId(id: string): void {
    this.userModelId = id;
  }

  isReady = () => this.#ready;
  async whenReady(): Promise<void> {
    if (!this.#ready) await once(this, 'ready');
  }
  /** Called once the browser runs. An app that quit meanwhile never gets ready. */
  becomeReady(): void {
    if (this.#quitting !== 'no') return;
    this.#ready = true;
    this.emit('will-finish-launching');
    this.emit('ready', {}, {});
  }

  requestSingleInstanceLock(additionalData: unknown = null): boolean {
    const here = { argv: process.argv, workingDirectory: process.cwd(), additionalData };
    return takeLock(this.getPath('userData'), here, (start) => {
      const tell = () =>
        this.emit('second-instance', {}, start.argv, start.workingDirectory, start.additionalData);
      if (this.#ready) tell();
      else this.once('ready', () => setImmediate(tell));
    });
  }

  /** Closes every window, each of which may refuse, and ends the process when all have closed. */
  quit(): void {
    if (this.#quitting !== 'no' || emitPreventable(this, 'before-quit')) return;
    this.#quitting = 'closing';
    for (const window of openWindows) window.close();
    if (openWindows.size === 0) this.#end();
  }

  exit(code = 0): void {
    if (this.#quitting === 'ending') return;
    this.#quitting = 'ending';
    for (const window of openWindows) window.destroy();
    this.emit('quit', {}, code);
    // What the caller still does after this call is done first, as it would be.
    setImmediate(() => void this.endBrowser().then(() => process.exit(code)));
  }
  /** Set with the browser's start: nothing of it is left once this process has ended. */
  endBrowser = async (): Promise<void> => {};

  isEnding = () => this.#quitting === 'ending';

  #end(): void {
    if (emitPreventable(this, 'will-quit')) this.#quitting = 'no';
    else this.exit();
  }

  /** A window that refuses to close keeps the app running. */
  windowStays(): void {
    if (this.#quitting === 'closing') this.#quitting = 'no';
  }

  windowClosed(window: Electron.BrowserWindow): void {
    openWindows.delete(window);
    if (openWindows.size > 0 || this.#quitting === 'ending') return;
    if (this.#quitting === 'closing') this.#end();
    else if (!this.emit('window-all-closed')) this.quit();
  }
}

/** The switches of the command line, which are also Chromium's. */
const switches = new Map<string, string>();
for (const argument of process.argv.slice(2)) {
  const [, name, value = ''] = /^--([^=]+)(?:=(.*))?$/s.exec(argument) ?? [];
  if (name) switches.set(name, value);
}

/** Without a display there is nobody to show anything to: everything is kept for tests to read. */
export const headless = switches.has('headless');

export const app = new App();

export const chromiumSwitches = (): string[] =>
  [...switches].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`));
