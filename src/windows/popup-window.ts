/** The window of notification cards over other apps. Its page draws the cards; this is what holds them. */
import { BrowserWindow, screen } from 'electron';
import type { PageChannels, Popups } from '#shared/desktop-bridge.ts';
import type { PopupPrefs } from '#shared/records/popups.ts';
import { POPUP_CORNERS, POPUP_SIZES, POPUP_STAY_SECONDS } from '#shared/vocabulary/notifications.ts';
import { APP_ORIGIN, pagePreferences } from '../app-pages.ts';
import { isMac } from '../settings.ts';

const APP_POPUP_URL = `${APP_ORIGIN}/popup`;
/** Between the window and the edges of the work area. */
const MARGIN_X = 0;
const MARGIN_Y = 4;
const MAX_CARDS = 10;
const WIDTHS = { compact: 412, roomy: 472 };
const FIRST_HEIGHT = 200;
const ID = /^[\w-]{1,100}$/;

/** What the shell reads of a card. The rest is the page's business. */
type Card = { notificationId: string; url: string };

let win: BrowserWindow | undefined;
/** Whether its page listens. */
let ready = false;
let cards: Card[] = [];
let held: readonly string[] = [];
let prefs: PopupPrefs = checkPrefs({});
/** As its page last measured it; 0 until then. The next window begins with it. */
let height = 0;

/** Whether a message comes from this window. */
export function fromPopup(pageId: number, url: string | undefined): boolean {
  const isPage = url === APP_POPUP_URL || Boolean(url?.startsWith(`${APP_POPUP_URL}?`));
  return liveWindow()?.webContents.id === pageId && (isPage || Boolean(url?.startsWith(`${APP_POPUP_URL}/`)));
}

/** Takes cards and how to show them as a page gave them. */
export function showPopups(news: object): void {
  const told = news as { cards?: unknown; prefs?: unknown };
  prefs = checkPrefs(told.prefs);
  cards = mergeCards(cards, checkCards(told.cards), held);
  if (cards.length === 0) return;
  const open = liveWindow() ?? createPopupWindow();
  if (isMac) showEverywhere(open);
  open.setAlwaysOnTop(true, 'screen-saver');
  if (height > 0) place(open);
  tellPage();
}

export function popupResize(measured: number): void {
  const open = liveWindow();
  if (!Number.isFinite(measured) || !open) return;
  height = Math.min(1200, Math.max(40, Math.ceil(measured)));
  if (cards.length > 0) place(open);
}

export function popupDone(notificationId: string): void {
  if (ID.test(notificationId)) drop([notificationId]);
}

/** The person has read these somewhere else. The card in which they write stays. */
export function popupsRead(notificationIds: unknown): void {
  drop(idsIn(notificationIds).filter((id) => !held.includes(id)));
}

/** Somebody writes in these cards. */
export function popupHold(notificationIds: unknown): void {
  held = idsIn(notificationIds);
}

const idsIn = (told: unknown): string[] =>
  (Array.isArray(told) ? told.slice(0, MAX_CARDS) : []).filter(
    (id): id is string => typeof id === 'string' && ID.test(id),
  );

function drop(notificationIds: readonly string[]): void {
  const before = cards.length;
  cards = cards.filter((card) => !notificationIds.includes(card.notificationId));
  if (cards.length === before) return;
  if (cards.length === 0) liveWindow()?.hide();
  else tellPage();
}

/** Drops all cards and the window: before the app quits, and whenever the person leaves. */
export function closePopups(): void {
  cards = [];
  held = [];
  liveWindow()?.destroy();
}

const liveWindow = () => (win?.isDestroyed() ? undefined : win);

function createPopupWindow(): BrowserWindow {
  const created = new BrowserWindow({
    width: WIDTHS[prefs.size],
    height: FIRST_HEIGHT,
    show: false,
    frame: false,
    transparent: true,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: true,
    alwaysOnTop: true,
    hasShadow: false,
    ...(isMac && { type: 'panel' }),
    webPreferences: pagePreferences,
  });
  win = created;
  ready = false;
  created.webContents.on('did-finish-load', () => {
    ready = true;
    tellPage();
  });
  created.once('closed', () => {
    if (win !== created) return;
    win = undefined;
    ready = false;
  });
  void created.loadURL(APP_POPUP_URL);
  return created;
}

const showEverywhere = (open: BrowserWindow) =>
  open.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: prefs.fullScreen });

function tellPage(): void {
  const shown = { cards, prefs } as unknown as Popups;
  const channel: keyof PageChannels = 'varno:popup-cards';
  if (ready) liveWindow()?.webContents.send(channel, shown);
}

/** On the screen where the mouse is, without taking the focus from whatever the person does. */
function place(open: BrowserWindow): void {
  const { workArea } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  open.setBounds(popupBounds(workArea, prefs, height));
  if (!open.isVisible()) open.showInactive();
}

export function popupBounds(
  area: Electron.Rectangle,
  { corner, size }: Pick<PopupPrefs, 'corner' | 'size'>,
  height: number,
): Electron.Rectangle {
  const width = WIDTHS[size];
  const x = corner.endsWith('left') ? area.x + MARGIN_X : area.x + area.width - width - MARGIN_X;
  const y = corner.startsWith('top') ? area.y + MARGIN_Y : area.y + area.height - height - MARGIN_Y;
  return { x: Math.round(x), y: Math.round(y), width, height };
}

/** Newer cards push the oldest away, but none in which somebody writes. */
export function mergeCards(known: readonly Card[], news: readonly Card[], held: readonly string[]): Card[] {
  const merged = new Map([...known, ...news].map((card) => [card.notificationId, card]));
  let tooMany = merged.size - MAX_CARDS;
  return [...merged.values()].filter((card) => {
    const stays = tooMany <= 0 || held.includes(card.notificationId);
    if (!stays) tooMany -= 1;
    return stays;
  });
}

export function checkCards(told: unknown): Card[] {
  if (!Array.isArray(told)) return [];
  return told.slice(0, MAX_CARDS).flatMap((card: unknown) => {
    const { notificationId, url } = (isRecord(card) ? card : {}) as Partial<Record<keyof Card, unknown>>;
    const isCard =
      typeof notificationId === 'string' &&
      ID.test(notificationId) &&
      typeof url === 'string' &&
      url.startsWith('/app') &&
      url.length <= 500;
    return isCard ? (plain(card) as Card) : [];
  });
}

export function checkPrefs(told: unknown): PopupPrefs {
  const { corner, size, staySec, fullScreen } = (isRecord(told) ? told : {}) as Partial<
    Record<keyof PopupPrefs, unknown>
  >;
  return {
    corner: POPUP_CORNERS.find((one) => one === corner) ?? (isMac ? 'top-right' : 'bottom-right'),
    size: POPUP_SIZES.find((one) => one === size) ?? 'compact',
    staySec: POPUP_STAY_SECONDS.find((one) => one === staySec) ?? 10,
    fullScreen: fullScreen !== false,
  };
}

/** Whatever a page gives, as plain data that is never large. */
function plain(value: unknown, depth = 0): unknown {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value === 'string') return value.slice(0, 2000);
  if (!isRecord(value) || depth >= 3) return null;
  if (Array.isArray(value)) return value.slice(0, 20).map((item) => plain(item, depth + 1));
  const entries = Object.entries(value)
    .slice(0, 30)
    .filter(([name]) => name !== '__proto__' && name.length <= 60)
    .map(([name, its]) => [name, plain(its, depth + 1)]);
  return Object.fromEntries(entries);
}

function isRecord(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}
