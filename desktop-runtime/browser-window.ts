/**
 * Windows. Their state is kept here and told as the system would tell it; the browser's own window follows as far
 * as it lets itself be moved.
 */
import { EventEmitter } from 'node:events';
import { app, headless, openWindows } from './app.ts';
import { browserTarget, type NewPage, openPage } from './browser.ts';
import type { Target } from './chromium.ts';
import { emitPreventable } from './events.ts';
import { type NewWindow, type Page, pageOfTarget } from './page.ts';
import { screen } from './screen.ts';
import { WebContents } from './web-contents.ts';
import { placeFrame, readFrame, type Shown } from './window-frame.ts';

type Options = Electron.BrowserWindowConstructorOptions;

let lastId = 0;
let focused: BrowserWindow | undefined;
const setFocused = (window: BrowserWindow | undefined): void => {
  focused = window;
};

export class BrowserWindow
  extends EventEmitter
  implements Partial<Omit<Electron.BrowserWindow, keyof NodeJS.EventEmitter>>
{
  readonly id: number;
  readonly webContents: Electron.WebContents;
  /** What the window was made with and told since, where the browser's own window cannot follow. */
  readonly look: Options & { overlayIcon?: string; workspaces?: boolean };
  /** The same as `webContents`, with all that this runtime knows of it. */
  readonly page: WebContents;
  #bounds: Electron.Rectangle;
  #visible: boolean;
  #shown: Shown = 'normal';
  /** What a minimized window goes back to. */
  #before: Shown = 'normal';
  #destroyed = false;
  #placed = false;
  #steps: Promise<void> = Promise.resolve();

  static getAllWindows = () => [...openWindows] as unknown as BrowserWindow[];
  static getFocusedWindow = () => focused ?? null;
  static fromWebContents = (contents: Electron.WebContents) =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === contents) ?? null;

  /** `page` is one that another page, its opener, opened. */
  constructor(options: Options = {}, page?: NewPage, opener?: Page) {
    super();
    lastId += 1;
    this.id = lastId;
    this.look = { title: app.name, ...options };
    const { width = 800, height = 600, show = true, parent, webPreferences } = options;
    const { workArea } = screen.getPrimaryDisplay();
    this.#bounds = {
      x: options.x ?? Math.round(workArea.x + (workArea.width - width) / 2),
      y: options.y ?? Math.round(workArea.y + (workArea.height - height) / 2),
      width,
      height,
    };
    this.#visible = show;
    if (options.fullscreen) this.#shown = 'fullscreen';
    this.page = new WebContents(webPreferences);
    this.webContents = this.page as unknown as Electron.WebContents;
    openWindows.add(this as unknown as Electron.BrowserWindow);
    parent?.once('closed', () => this.destroy());
    this.#listen();
    if (show) this.focus();
    app.emit('web-contents-created', {}, this.webContents);
    app.emit('browser-window-created', {}, this);
    this.#open(page, opener).catch((error: unknown) => {
      if (!this.#destroyed) console.error('The window could not be opened:', error);
    });
  }

  async #open(page?: NewPage, opener?: Page): Promise<void> {
    const address = headless || page ? '' : await this.page.firstAddress;
    const taken = page ?? (await openPage(this.#bounds, address));
    if (this.#destroyed) await closePage(taken.id);
    else await this.page.attach(taken, opener);
    this.#follow();
  }

  #listen(): void {
    this.page.on('page-title-updated', (_event: object, title: string) => {
      if (!emitPreventable(this, 'page-title-updated', {}, title, true)) this.setTitle(title);
    });
    let painted = false;
    const tellReady = () => {
      if (!painted && !this.#visible) this.emit('ready-to-show', {});
      painted = true;
    };
    this.page.on('did-navigate', () => {
      painted = false;
    });
    this.page.on('dom-ready', () => {
      if (headless && !this.isFocused()) this.page.tellFocus(false);
    });
    this.page.on('window-changed', (hasFocus: boolean) => {
      if (hasFocus) this.focus();
      else this.blur();
      // Until then the window is still on the way to where the app wants it.
      if (this.#placed) this.#inTurn(() => this.#notice());
    });
    this.page.on('first-paint', tellReady);
    this.page.on('did-finish-load', tellReady);
  }

  loadURL = (address: string) => this.page.loadURL(address);
  reload = () => this.page.reload();

  isVisible = () => this.#visible;
  isFocused = () => focused === this;
  isMinimized = () => this.#shown === 'minimized';
  isMaximized = () => this.#shown === 'maximized';
  isFullScreen = () => this.#shown === 'fullscreen';
  isDestroyed = () => this.#destroyed;
  /** For tests: all of the above in one word. */
  state = () => this.#shown;

  show(): void {
    this.showInactive();
    this.focus();
  }
  showInactive(): void {
    if (this.#visible) return;
    this.#visible = true;
    this.#tell('show');
    this.#follow();
  }
  hide(): void {
    if (!this.#visible) return;
    this.#visible = false;
    this.#tell('hide');
    this.blur();
    this.#follow();
  }
  focus(): void {
    if (focused === this) return;
    focused?.blur();
    setFocused(this);
    this.#tell('focus');
    if (headless) this.page.tellFocus(true);
    setImmediate(() => app.emit('browser-window-focus', {}, this));
    if (this.page.targetId) this.page.bringToFront();
  }
  blur(): void {
    if (focused !== this) return;
    focused = undefined;
    this.#tell('blur');
    if (headless) this.page.tellFocus(false);
    setImmediate(() => app.emit('browser-window-blur', {}, this));
  }

  minimize(): void {
    if (this.#shown === 'minimized') return;
    this.#before = this.#shown;
    this.#change('minimized', 'minimize');
    this.blur();
  }
  restore(): void {
    if (this.#shown === 'minimized') this.#change(this.#before, 'restore');
    else this.unmaximize();
  }
  maximize(): void {
    this.showInactive();
    if (this.#shown !== 'maximized') this.#change('maximized', 'maximize');
  }
  unmaximize(): void {
    if (this.#shown === 'maximized') this.#change('normal', 'unmaximize');
  }
  setFullScreen(on: boolean): void {
    if (on === this.isFullScreen()) return;
    this.#change(on ? 'fullscreen' : 'normal', on ? 'enter-full-screen' : 'leave-full-screen');
  }
  #change(shown: Shown, event: string): void {
    this.#shown = shown;
    this.#tell(event);
    if (event !== 'minimize') this.#tell('resize');
    this.#follow();
  }

  getNormalBounds = () => ({ ...this.#bounds });
  getBounds(): Electron.Rectangle {
    const display = screen.getDisplayMatching(this.#bounds);
    if (this.#shown === 'maximized') return { ...display.workArea };
    return this.#shown === 'fullscreen' ? { ...display.bounds } : this.getNormalBounds();
  }
  setBounds(bounds: Partial<Electron.Rectangle>): void {
    const before = this.#bounds;
    const { minWidth = 0, minHeight = 0 } = this.look;
    this.#bounds = { ...before, ...bounds };
    this.#bounds.width = Math.max(this.#bounds.width, minWidth);
    this.#bounds.height = Math.max(this.#bounds.height, minHeight);
    const { x, y, width, height } = this.#bounds;
    if (x !== before.x || y !== before.y) this.#tell('move', 'moved');
    if (width !== before.width || height !== before.height) this.#tell('resize', 'resized');
    this.#follow();
  }

  getTitle = () => this.look.title ?? '';
  setTitle(title: string): void {
    this.look.title = title;
  }
  isAlwaysOnTop = () => this.look.alwaysOnTop ?? false;
  setAlwaysOnTop(alwaysOnTop: boolean): void {
    this.look.alwaysOnTop = alwaysOnTop;
  }
  setVisibleOnAllWorkspaces(workspaces: boolean): void {
    this.look.workspaces = workspaces;
  }
  setTitleBarOverlay(overlay: Electron.TitleBarOverlayOptions): void {
    this.look.titleBarOverlay = { ...(this.look.titleBarOverlay as object), ...overlay };
  }
  /** What is read aloud for the icon says enough of it. */
  setOverlayIcon(icon: Electron.NativeImage | null, description: string): void {
    this.look.overlayIcon = icon ? description : '';
  }
  getMediaSourceId = () => `window:${this.id}:0`;
  capturePage = () => this.webContents.capturePage();

  /** Asks the app and the page, each of which may keep the window open. */
  close(): void {
    if (this.#destroyed) return;
    if (emitPreventable(this, 'close')) app.windowStays();
    else this.page.close();
  }
  destroy(): void {
    if (this.#destroyed) return;
    const { targetId } = this.page;
    this.end();
    if (targetId) closePage(targetId).catch(() => {});
  }
  /** Called once the page has gone, whoever closed it. */
  end(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.blur();
    this.page.end();
    this.emit('closed', {});
    app.windowClosed(this as unknown as Electron.BrowserWindow);
  }

  /** What the system tells comes after the call that brought it about. */
  #tell(...events: string[]): void {
    setImmediate(() => {
      for (const event of events) if (!this.#destroyed) this.emit(event, {});
    });
  }

  /** The browser's window goes after this one's state, one step at a time. */
  #follow(): void {
    this.#inTurn(async () => {
      if (!this.page.targetId || this.#destroyed) return;
      // The browser cannot hide a window: one that a person would see is minimized.
      const shown = this.#visible || headless ? this.#shown : 'minimized';
      await placeFrame(this.page.targetId, { shown, bounds: this.#bounds });
      this.#placed = true;
    });
  }

  /** A person did something with the browser's window. */
  async #notice(): Promise<void> {
    const { shown, bounds } = await readFrame(this.page.targetId);
    if (!this.#visible) {
      if (shown !== 'minimized') this.showInactive();
      return;
    }
    if (shown === 'normal') this.setBounds(bounds);
    if (shown === this.#shown) return;
    if (shown === 'minimized') this.minimize();
    else if (shown === 'maximized') this.maximize();
    else if (shown === 'fullscreen' || this.#shown === 'fullscreen')
      this.setFullScreen(shown === 'fullscreen');
    else this.restore();
  }

  #inTurn(step: () => Promise<void>): void {
    this.#steps = this.#steps.then(step).catch(() => {});
  }
}

async function closePage(targetId: string): Promise<void> {
  const browser = await browserTarget();
  await browser.send('Target.closeTarget', { targetId });
}

/** The browser knows first when a page has gone. */
export function watchWindows(browser: Target): void {
  browser.on('Target.targetDestroyed', ({ targetId }) => {
    const page = pageOfTarget(targetId);
    BrowserWindow.getAllWindows()
      .find(({ webContents }) => page && webContents === (page as unknown))
      ?.end();
  });
}

/** Gives a page that another page opened its window, or ends it. */
export function takePageOfPage(page: NewPage, openerId: string): void {
  const opener = pageOfTarget(openerId);
  const allowed = opener?.takeAllowedWindow();
  if (opener && allowed) {
    const window = new BrowserWindow(optionsOf(allowed, opener), page, opener);
    if (!allowed.answer.outlivesOpener) opener.once('destroyed', () => window.destroy());
    const { url, frameName } = allowed;
    opener.emit('did-create-window', window, { url, frameName, options: window.look });
    return;
  }
  // Its opener stands still until the new page has begun.
  page.target.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  page.target.send('Page.close').catch(() => {});
}

/** What the page asked for, then what it must take over from its opener, then what the app says. */
function optionsOf({ answer, features }: NewWindow, opener: Page): Options {
  const asked = Object.fromEntries(
    features.split(',').flatMap((feature) => {
      const [name = '', value] = feature.trim().split('=');
      const option = { left: 'x', top: 'y', width: 'width', height: 'height' }[name];
      return option && Number.isFinite(Number(value)) ? [[option, Number(value)]] : [];
    }),
  );
  const { webPreferences, ...options } = answer.overrideBrowserWindowOptions ?? {};
  const { javascript } = opener.preferences;
  return {
    ...asked,
    ...options,
    webPreferences: { ...(javascript === false && { javascript }), ...webPreferences },
  };
}
