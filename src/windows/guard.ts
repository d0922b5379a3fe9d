/** Keeps every page inside the app, and lets it open only the windows that the app knows. */
import {
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  type Rectangle,
  screen,
  shell,
  type WebContents,
  type WindowOpenHandlerResponse,
} from 'electron';
import { APP_ORIGIN, fromApp, pagePreferences } from '../app-pages.ts';
import { showContextMenu } from './context-menu.ts';
import { mainWindow } from './main-window.ts';

export function guardPage(page: WebContents): void {
  page.on('context-menu', (_event, clicked) => {
    if (fromApp(page.getURL())) showContextMenu(page, clicked);
  });
  page.on('will-navigate', (event) => {
    if (fromApp(event.url)) return;
    event.preventDefault();
    openOutside(event.url);
  });
  page.on('will-redirect', (event) => {
    if (!fromApp(event.url)) event.preventDefault();
  });
  page.on('will-attach-webview', (event) => event.preventDefault());
  page.setWindowOpenHandler(({ url }) => answerNewWindow(page, url));
}

function answerNewWindow(page: WebContents, url: string): WindowOpenHandlerResponse {
  const kind = newWindowKind(url, page.getURL());
  const opener = BrowserWindow.fromWebContents(page) ?? mainWindow();
  if (kind === 'presentation') return allow(presentWindowOptions(opener?.getBounds()));
  if (kind === 'print-page') return allow({ width: 900, height: 1000, parent: opener });
  if (kind === 'print-file') page.downloadURL(url);
  else openOutside(url);
  return { action: 'deny' };
}

function allow(options: BrowserWindowConstructorOptions): WindowOpenHandlerResponse {
  return {
    action: 'allow',
    overrideBrowserWindowOptions: { ...options, autoHideMenuBar: true, webPreferences: pagePreferences },
  };
}

const PRINT_PAGE = /^\/app\/tickets\/[\w-]+\/print\/[\w-]+$/;
const PRINT_PDF = /^\/api\/v1\/tickets\/[\w-]+\/messages\/[\w-]+\/print\.pdf(?:\?tz=[\w%-]+)?$/;

/** What a page asks for that wants to open an address in a window of its own. */
export function newWindowKind(
  url: string,
  asker: string,
): 'presentation' | 'print-page' | 'print-file' | 'other' {
  if (!fromApp(url) || !fromApp(asker)) return 'other';
  const path = url.slice(APP_ORIGIN.length);
  if (path.startsWith('/present-window/')) return 'presentation';
  if (PRINT_PAGE.test(path)) return 'print-page';
  return PRINT_PDF.test(path) ? 'print-file' : 'other';
}

/** The whole of another display, when there is one. */
function presentWindowOptions(opener: Rectangle | undefined): BrowserWindowConstructorOptions {
  const own = opener ? screen.getDisplayMatching(opener) : screen.getPrimaryDisplay();
  const other = screen.getAllDisplays().find(({ id }) => id !== own.id);
  if (!other) return { width: 1280, height: 720 };
  const { x, y } = other.bounds;
  return { x, y, fullscreen: true };
}

const OUTSIDE = [/^https?:\/\/./i, /^tel:\+?[\d,]*$/i, /^mailto:[^\s?#]+$/i, /^sms:\+?\d*$/i];

/** Links that the system may open. Others could start any program of this computer, with arguments of their own. */
export const isOutside = (url: string): boolean => OUTSIDE.some((form) => form.test(url));

function openOutside(url: string): void {
  if (isOutside(url)) shell.openExternal(url).catch(() => {});
}
