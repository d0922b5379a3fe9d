/** What pages may do, and where their requests and downloads go. */
import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import { app } from './app.ts';
import { browserTarget } from './browser.ts';
import type { Target } from './chromium.ts';
import { net } from './net.ts';
import { inApp, inBrowser, protocol } from './schemes.ts';

type RequestHandler = Parameters<Electron.Session['setPermissionRequestHandler']>[0];
type CheckHandler = Parameters<Electron.Session['setPermissionCheckHandler']>[0];
type ShareHandler = Parameters<Electron.Session['setDisplayMediaRequestHandler']>[0];
type Permission = Parameters<NonNullable<RequestHandler>>[1];

/** The browser's names of what a page asks for. The remaining permissions are left to the browser. */
const PERMISSIONS = [
  ['media', ['audioCapture', 'videoCapture']],
  ['display-capture', ['displayCapture']],
  ['notifications', ['notifications']],
  ['clipboard-read', ['clipboardReadWrite']],
  ['clipboard-sanitized-write', ['clipboardSanitizedWrite']],
  ['geolocation', ['geolocation']],
  ['idle-detection', ['idleDetection']],
  ['midi', ['midi']],
  ['midiSysex', ['midiSysex']],
  ['persistent-storage', ['durableStorage']],
  ['pointerLock', ['pointerLock']],
  ['screen-wake-lock', ['wakeLockScreen']],
  ['speaker-selection', ['speakerSelection']],
  ['window-management', ['windowManagement']],
] as const satisfies [Permission, string[]][];

export class Session
  extends EventEmitter
  implements Partial<Omit<Electron.Session, keyof NodeJS.EventEmitter>>
{
  readonly protocol = protocol as unknown as Electron.Protocol;
  readonly fetch = net.fetch;
  #mayUse: RequestHandler = null;
  #uses: CheckHandler = null;
  #shares: ShareHandler = null;
  /** What the pages of an origin may do. */
  #granted = new Map<string, Permission[]>();

  setPermissionRequestHandler(handler: RequestHandler): void {
    this.#mayUse = handler;
    this.#granted.clear();
  }

  setPermissionCheckHandler(handler: CheckHandler): void {
    this.#uses = handler;
    this.#granted.clear();
  }

  setDisplayMediaRequestHandler(handler: ShareHandler): void {
    this.#shares = handler;
  }

  /** Whether the app grants a page a picture. Which one it is, the browser asks the person who has a display. */
  async mayShareScreen(
    frame: Electron.WebFrameMain,
    { audio: audioRequested, video: videoRequested }: { audio: boolean; video: boolean },
  ): Promise<boolean> {
    const handler = this.#shares;
    if (!handler || this.#granted.get(frame.origin)?.includes('display-capture') === false) return false;
    const request = {
      frame,
      securityOrigin: frame.origin,
      videoRequested,
      audioRequested,
      userGesture: true,
    };
    const streams = await new Promise<Electron.Streams | null>((resolve) => handler(request, resolve));
    return streams?.video !== undefined;
  }

  /**
   * Asks the app what pages of an origin may do, before the first of them begins: the browser takes no answers
   * later than that.
   */
  async settlePermissions(url: string, asker: Electron.WebContents, isMainFrame: boolean): Promise<void> {
    const origin = /^[^:]+:\/\/[^/?#]+/.exec(url)?.[0];
    if (!origin || this.#granted.has(origin) || (!this.#mayUse && !this.#uses)) return;
    const granted: Permission[] = [];
    this.#granted.set(origin, granted);
    const details = { requestingUrl: url, securityOrigin: `${origin}/`, isMainFrame };
    const request = this.#mayUse;
    await Promise.all(
      PERMISSIONS.map(async ([permission]) => {
        const allowed = await new Promise<boolean>((resolve) => {
          if (request) request(asker, permission, resolve, details);
          else resolve(true);
        });
        if (allowed && this.#uses?.(asker, permission, `${origin}/`, details) !== false)
          granted.push(permission);
      }),
    );
    const browser = await browserTarget();
    await browser.send('Browser.grantPermissions', {
      origin: inBrowser(origin),
      permissions: PERMISSIONS.flatMap(([permission, names]) => (granted.includes(permission) ? names : [])),
    });
  }
}

/** A file that is being saved. The browser does not tell who ended it: nobody can, so it broke off. */
class DownloadItem
  extends EventEmitter
  implements Partial<Omit<Electron.DownloadItem, keyof NodeJS.EventEmitter>>
{
  readonly getFilename: () => string;

  constructor(name: string) {
    super();
    this.getFilename = () => name;
  }
}

/** Files that pages saved, or that the app saved from them. */
export const downloads: { url: string; path: string; finished: boolean }[] = [];

export async function keepDownloads(browser: Target): Promise<void> {
  const folder = app.getPath('downloads');
  const started = new Map<string, { download: (typeof downloads)[number]; item: DownloadItem }>();
  browser.on('Browser.downloadWillBegin', ({ guid, url, suggestedFilename }) => {
    const download = { url: inApp(url), path: join(folder, suggestedFilename), finished: false };
    const item = new DownloadItem(suggestedFilename);
    started.set(guid, { download, item });
    downloads.push(download);
    defaultSession.emit('will-download', {}, item);
  });
  browser.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
    const { download, item } = started.get(guid) ?? {};
    if (!download || state === 'inProgress') return;
    started.delete(guid);
    if (state === 'completed') Object.assign(download, { path: filePath, finished: true });
    item?.emit('done', {}, state === 'completed' ? 'completed' : 'interrupted');
  });
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allow',
    downloadPath: folder,
    eventsEnabled: true,
  });
}

export const defaultSession = new Session();
const partitions = new Map<string, Session>();

export const session = {
  defaultSession: defaultSession as unknown as Electron.Session,
  /** For requests of the main process: windows always use the default session. */
  fromPartition: (partition: string) => {
    const found = partitions.get(partition) ?? new Session();
    partitions.set(partition, found);
    return found as unknown as Electron.Session;
  },
} satisfies Partial<typeof Electron.Session>;
