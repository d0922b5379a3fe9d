/** The private origin: what its pages load, and what they may ask of the system. */
import { stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type DesktopCapturerSource, desktopCapturer, net, protocol, session } from 'electron';
import { originsAmong, type PageSources, pagePolicy } from '#shared/page-policy.ts';
import { forward, varnoFetch } from './api.ts';
import { fromApp, WWW } from './app-pages.ts';
import { setBadge } from './system/badge.ts';
import { tellMainPage } from './windows/main-window.ts';
import { closePopups } from './windows/popup-window.ts';

const PERMISSIONS: readonly string[] = [
  'notifications',
  'media',
  'clipboard-read',
  'clipboard-sanitized-write',
  'fullscreen',
  'display-capture',
  // Where a second screen is, for the slides of whoever presents, and that this one stays on meanwhile.
  'window-management',
  'screen-wake-lock',
  // A folder that the person chooses, to save files in.
  'fileSystem',
];

export function serveApp(): void {
  protocol.handle('app', (request) => {
    const url = new URL(request.url);
    if (url.host !== 'varno') return notFound();
    return url.pathname.startsWith('/api/') ? forward(request, url, signedOut) : serveFile(url.pathname);
  });
}

/** The server no longer knows the held token. */
function signedOut(): void {
  setBadge(0);
  closePopups();
  tellMainPage('varno:signed-out');
}

async function serveFile(urlPath: string): Promise<Response> {
  const file = await fileToServe(WWW, urlPath);
  if (!file) return notFound();
  const answer = await net.fetch(pathToFileURL(file).href);
  if (extname(file) !== '.html') return answer;
  const headers = {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': pagePolicy(await pageSources()),
  };
  return new Response(answer.body, { headers });
}

/** Pages do not wait longer for a server that does not answer. */
const LONGEST_WAIT_MS = 2000;

let lastSources: PageSources = { connect: [], pictures: [], frames: [] };

/** From where pages may load GIFs and frames: the server's settings say so, and its last word holds while it is away. */
async function pageSources(): Promise<PageSources> {
  try {
    const signal = AbortSignal.timeout(LONGEST_WAIT_MS);
    const answer = await varnoFetch('/api/page-sources', { token: null, signal });
    const { connect = [], pictures = [], frames = [] } = (await answer.json()) as Partial<PageSources>;
    if (answer.ok) {
      lastSources = {
        connect: originsAmong(connect),
        pictures: originsAmong(pictures),
        frames: originsAmong(frames),
      };
    }
  } catch {
    // Everything but those works without it.
  }
  return lastSources;
}

/** A file of the folder. A path without a file of its own is a place inside the application. */
export async function fileToServe(folder: string, urlPath: string): Promise<string | undefined> {
  const path = join(folder, decoded(urlPath) ?? '..');
  if (path !== folder && !path.startsWith(folder + sep)) return undefined;
  const isFile = await stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
  if (isFile) return path;
  return extname(path) ? undefined : join(folder, 'index.html');
}

function decoded(urlPath: string): string | undefined {
  try {
    return decodeURIComponent(urlPath);
  } catch {
    return undefined;
  }
}

const notFound = () => new Response('Not found', { status: 404 });

/** Pages get what they need and nothing else. */
export function allowPermissions(): void {
  const { defaultSession } = session;
  defaultSession.setPermissionRequestHandler((_page, permission, answer, { requestingUrl }) =>
    answer(fromApp(requestingUrl) && PERMISSIONS.includes(permission)),
  );
  defaultSession.setPermissionCheckHandler(
    (_page, permission, origin) => fromApp(origin) && PERMISSIONS.includes(permission),
  );
  defaultSession.setDisplayMediaRequestHandler((request, answer) => {
    void screenToShare(request.frame?.url).then((video) => answer(video ? { video } : null));
  });
}

let chosenScreen: string | undefined;

/** The screen or window that the next screen share shows, and only that one. */
export function chooseScreen(id: string | undefined): void {
  chosenScreen = id;
}

async function screenToShare(asker: string | undefined): Promise<DesktopCapturerSource | undefined> {
  const id = chosenScreen;
  chosenScreen = undefined;
  if (!id || !fromApp(asker)) return undefined;
  const sources = await desktopCapturer.getSources({ types: ['screen', 'window'] }).catch(() => []);
  return sources.find((source) => source.id === id);
}
