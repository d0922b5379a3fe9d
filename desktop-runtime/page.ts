/** A page of the browser: loads addresses, tells what happens to it and passes messages. */
import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readFileSync } from 'node:fs';
import { app, headless } from './app.ts';
import type { NewPage } from './browser.ts';
import type { BindingCall, PausedRequest, Target } from './chromium.ts';
import { emitPreventable } from './events.ts';
import { ipcMain } from './ipc-main.ts';
import { pressShortcut } from './menu.ts';
import type { Call, Posted, Received } from './page-messages.ts';
import { CALLS_OF_PAGES, POST, PRELOAD_WORLD, pageScripts, RECEIVE } from './page-scripts.ts';
import { inApp, inBrowser, isEmptyPage, protocol, RUNTIME_PATH } from './schemes.ts';
import { defaultSession } from './session.ts';
import { shell } from './shell.ts';
import { fromText, toText } from './structured-text.ts';

type WindowOpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0];
export type NewWindow = {
  answer: Electron.WindowOpenHandlerResponse;
  url: string;
  frameName: string;
  features: string;
};

const pages = new Set<Page>();
let lastId = 0;

export const pageOfTarget = (targetId: string): Page | undefined =>
  [...pages].find((page) => page.targetId === targetId);

/** Answers what a page asks and waits for, when it shows one of the keys that were put into it. */
export async function answerCall(text: string): Promise<string | undefined> {
  const { key, url, call } = fromText(text) as { key: string; url: string; call: Call };
  const page = [...pages].find(({ keys }) => key === keys.preload || key === keys.page);
  if (!page || (key === page.keys.page && !CALLS_OF_PAGES.includes(call.kind))) return undefined;
  return toText(await page.answer(call, inApp(url)));
}

const LIFE_OF_A_DOCUMENT = new Map([
  ['DOMContentLoaded', 'dom-ready'],
  ['firstPaint', 'first-paint'],
  ['load', 'did-finish-load'],
]);

/** A frame, as far as those who check a sender or a navigation look at it. Only main frames have a bridge. */
function mainFrameAt(url: string): Electron.WebFrameMain {
  const origin = /^[^:]+:\/\/[^/?#]*/.exec(url)?.[0] ?? 'null';
  const frame = { url, origin, parent: null, detached: false, isDestroyed: () => false };
  return Object.assign(frame, { top: frame }) as unknown as Electron.WebFrameMain;
}

export class Page
  extends EventEmitter
  implements Partial<Omit<Electron.WebContents, keyof NodeJS.EventEmitter>>
{
  readonly id: number;
  readonly session = defaultSession as unknown as Electron.Session;
  targetId = '';
  readonly #firstAddress = Promise.withResolvers<string>();
  /** Where the app sends the page first. */
  readonly firstAddress = this.#firstAddress.promise;
  readonly preferences: Electron.WebPreferences;
  readonly keys = { page: randomUUID(), preload: randomUUID() };
  #attached = Promise.withResolvers<Target>();
  /** The browser's side of the page, once it is there. */
  protected readonly attached = this.#attached.promise;
  readonly #life = new AbortController();
  #address = '';
  #title = '';
  #loading = false;
  /** The document that the page shows now, by the browser's name for its loading. */
  #document = '';
  /** The isolated world of the document that the page shows now. */
  #preloadWorld: { target: Target; contextId: number } | undefined;
  /** Set while the main process itself sends the page somewhere: that asks nobody's leave. */
  #sentByApp = false;
  #windowOpenHandler: WindowOpenHandler = () => ({ action: 'allow' });
  /** What the page asked to open last, and the window that it may open for it. */
  #lastOpened = '';
  #allowedWindow: NewWindow | undefined;
  /** A page that refuses to close takes no second request until its scripts go on. */
  #staying: Promise<unknown> = Promise.resolve();
  /** Set for a page that another one opened, until its first document is asked for. */
  #openedBy: Page | undefined;

  constructor(preferences: Electron.WebPreferences = {}) {
    super();
    lastId += 1;
    this.id = lastId;
    this.preferences = preferences;
    pages.add(this);
    this.attached.catch(() => {});
  }

  /** Takes a new page of the browser and lets it begin with the scripts of this app in place. */
  async attach({ id, target }: NewPage, openedBy?: Page): Promise<void> {
    this.targetId = id;
    this.#openedBy = openedBy;
    this.#listen(target);
    const { preload, javascript = true } = this.preferences;
    const scripts = pageScripts({
      headless,
      allKeys: this.listenerCount('before-input-event') > 0,
      secret: randomUUID(),
      keys: this.keys,
      callPath: RUNTIME_PATH,
      platform: process.platform,
      preload: preload === undefined ? undefined : readFileSync(preload, 'utf8'),
    });
    const isolated = { source: scripts.preload, worldName: PRELOAD_WORLD };
    await Promise.all([
      target.send('Page.enable'),
      target.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      target.send('Runtime.enable'),
      target.send('Runtime.addBinding', { name: POST, executionContextName: PRELOAD_WORLD }),
      target.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
      target.send('Page.addScriptToEvaluateOnNewDocument', isolated),
      target.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Request' }] }),
      ...(javascript ? [] : [target.send('Emulation.setScriptExecutionDisabled', { value: true })]),
      // Not after the others' answers, some of which only come from a page that has begun.
      target.send('Runtime.runIfWaitingForDebugger'),
    ]);
    this.#attached.resolve(target);
  }

  #listen(target: Target): void {
    const ofMainFrame = (frameId: string) => frameId === this.targetId;
    target.on('Runtime.executionContextCreated', ({ context: { id, name, auxData } }) => {
      if (name === PRELOAD_WORLD && ofMainFrame((auxData as { frameId: string }).frameId)) {
        this.#preloadWorld = { target, contextId: id };
      }
    });
    target.on('Runtime.bindingCalled', (call) => void this.#take(target, call));
    target.on('Fetch.requestPaused', (paused) => {
      this.#decideOn(target, paused).catch(() => {});
    });
    target.on('Page.windowOpen', ({ url }) => {
      this.#lastOpened = inApp(url);
    });
    target.on('Page.frameStartedLoading', ({ frameId }) => {
      if (!ofMainFrame(frameId)) return;
      this.#loading = true;
      this.emit('did-start-loading');
    });
    target.on('Page.frameStoppedLoading', ({ frameId }) => {
      // The empty document that every window begins with is none of the app's.
      if (ofMainFrame(frameId) && this.#document) this.#stopLoading();
    });
    target.on('Page.frameNavigated', ({ frame }) => {
      if (frame.url === 'about:blank') return;
      if (isEmptyPage(frame.url)) {
        this.emit('empty-document');
        return;
      }
      const url = inApp(frame.url + (frame.urlFragment ?? ''));
      if (frame.unreachableUrl) {
        this.emit('did-fail-load', {}, -2, 'ERR_FAILED', inApp(frame.unreachableUrl), !frame.parentId, 0, 0);
        return;
      }
      if (!frame.parentId) {
        this.#address = url;
        this.#document = frame.loaderId;
        this.emit('did-navigate', {}, url, -1, '');
      }
      this.emit('did-frame-navigate', {}, url, -1, '', !frame.parentId, 0, 0);
    });
    target.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (ofMainFrame(frameId)) this.#address = inApp(url);
      this.emit('did-navigate-in-page', {}, inApp(url), ofMainFrame(frameId), 0, 0);
    });
    target.on('Page.lifecycleEvent', ({ loaderId, name }) => {
      const event = LIFE_OF_A_DOCUMENT.get(name);
      if (event && loaderId === this.#document) this.emit(event, {});
    });
    target.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const hear = (leaves: boolean) => {
        if (!leaves) app.windowStays();
      };
      if (headless) {
        const accept = emitPreventable(this, 'will-prevent-unload');
        hear(accept);
        this.#staying = target
          .send('Page.handleJavaScriptDialog', { accept })
          .then(() => target.send('Runtime.evaluate', { expression: '' }))
          .catch(() => {});
      } else {
        // The browser itself asks the person.
        target.once('Page.javascriptDialogClosed', ({ result }) => hear(result));
      }
    });
    target.on('Inspector.targetCrashed', () => {
      this.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 1 });
    });
  }

  /** A document is about to be asked for: the app may stop a page that wants to leave. */
  async #decideOn(target: Target, { requestId, request, frameId, redirectedRequestId }: PausedRequest) {
    if (isEmptyPage(request.url)) {
      await target.send('Fetch.continueRequest', { requestId });
      return;
    }
    const url = inApp(request.url);
    const isMainFrame = frameId === this.targetId;
    const sentByApp = isMainFrame && this.#sentByApp;
    if (isMainFrame) this.#sentByApp = false;
    let stopped = false;
    if (redirectedRequestId) stopped = this.#tellOfNavigation('will-redirect', url, isMainFrame);
    else {
      this.#tellOfNavigation('did-start-navigation', url, isMainFrame);
      stopped = !sentByApp && this.#refuses(url, isMainFrame);
    }
    if (stopped) {
      await target.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    if (isMainFrame && this.#openedBy) {
      await this.#goAround(target, requestId, request.url, this.#openedBy.#address);
      return;
    }
    if (sentByApp) this.#address = url;
    await defaultSession.settlePermissions(url, this as unknown as Electron.WebContents, isMainFrame);
    await target.send('Fetch.continueRequest', { requestId });
  }

  /**
   * The first document of a page that another one opened takes over the world of the empty one before it, where
   * no script begins anew. So an empty document of the same origin comes first.
   */
  async #goAround(target: Target, requestId: string, url: string, openerUrl: string): Promise<void> {
    this.#openedBy = undefined;
    const empty = this.#until('empty-document');
    const responseHeaders = [{ name: 'location', value: new URL(RUNTIME_PATH, url).href }];
    await target.send('Fetch.fulfillRequest', { requestId, responseCode: 302, responseHeaders });
    await empty;
    this.#sentByApp = true;
    await target.send('Page.navigate', { url, referrer: inBrowser(openerUrl) });
  }

  /** Whether the app keeps the page from going where it wants to go. */
  #refuses(url: string, isMainFrame: boolean): boolean {
    const stopped = this.#tellOfNavigation('will-frame-navigate', url, isMainFrame);
    return isMainFrame ? this.#tellOfNavigation('will-navigate', url, isMainFrame) || stopped : stopped;
  }

  #tellOfNavigation(name: string, url: string, isMainFrame: boolean): boolean {
    const frame = this.mainFrame;
    const details = { url, isSameDocument: false, isMainFrame, frame, initiator: frame };
    return emitPreventable(this, name, details, url, false, isMainFrame, 0, 0);
  }

  async #take(target: Target, { payload, executionContextId: contextId }: BindingCall): Promise<void> {
    const { url, message } = fromText(payload) as { url: string; message: Posted };
    const event = this.#eventFrom(inApp(url));
    switch (message.kind) {
      case 'send':
        ipcMain.emit(message.channel, event, ...message.args);
        break;
      case 'invoke': {
        const { id, channel, args } = message;
        let answer: Received;
        try {
          answer = { kind: 'answer', id, value: await ipcMain.answer(channel, event, args) };
        } catch (error) {
          console.error(`Error occurred in handler for '${channel}':`, error);
          answer = { kind: 'answer', id, error: `Error invoking remote method '${channel}': ${error}` };
        }
        this.#deliver({ target, contextId }, answer);
        break;
      }
      case 'title':
        this.#title = message.title;
        this.emit('page-title-updated', {}, message.title, true);
        break;
      case 'window-changed':
        this.emit('window-changed', message.focused);
        break;
      case 'context-menu':
        this.#tellOfClick(message.params);
        break;
      case 'open-outside':
        this.#openOutside(inApp(message.address));
        break;
      case 'preload-error': {
        const error = new Error(message.message);
        console.error('The preload script failed:', message.message);
        this.emit('preload-error', {}, this.preferences.preload, error);
      }
    }
  }

  #tellOfClick(params: Partial<Electron.ContextMenuParams>): void {
    const { linkURL = '', pageURL = '' } = params;
    const whole = { ...params, linkURL: inApp(linkURL), pageURL: inApp(pageURL), frame: this.mainFrame };
    this.emit('context-menu', {}, whole);
  }

  /** An address that no page can show, like that of a letter or a call. */
  #openOutside(url: string): void {
    if (this.#refuses(url, true)) return;
    if (protocol.isProtocolHandled(new URL(url).protocol.slice(0, -1))) void this.loadURL(url);
    else shell.openExternal(url).catch(() => {});
  }

  #eventFrom(url: string) {
    return {
      type: 'frame',
      sender: this,
      senderFrame: mainFrameAt(url),
      processId: 0,
      frameId: 0,
      ports: [],
      reply: (channel: string, ...args: unknown[]) => this.send(channel, ...args),
    };
  }

  /** What the page waits for meanwhile. */
  answer(call: Call, url: string): unknown {
    switch (call.kind) {
      case 'open-window':
        return this.#mayOpen(inApp(call.address), call.name, call.features);
      case 'share-screen':
        return defaultSession.mayShareScreen(mainFrameAt(url), call);
      case 'key':
        return emitPreventable(this, 'before-input-event', {}, call.input);
      case 'shortcut':
        return pressShortcut(call.input);
      case 'send-sync':
        break;
    }
    return this.#answerMessage(call.channel, call.args, url);
  }

  #answerMessage(channel: string, args: unknown[], url: string): Promise<unknown> {
    return new Promise((resolve) => {
      const event = Object.defineProperty(this.#eventFrom(url), 'returnValue', { set: resolve });
      if (!ipcMain.emit(channel, event, ...args)) {
        console.warn(`Nobody answers the synchronous message '${channel}'.`);
        resolve(undefined);
      }
    });
  }

  #deliver({ target, contextId }: { target: Target; contextId: number }, received: Received): void {
    const expression = `${RECEIVE}(${JSON.stringify(toText(received))})`;
    // A document that has gone takes nothing any more.
    target.send('Runtime.evaluate', { expression, contextId }).catch(() => {});
  }

  /** Tells a page without a display whether it would have the person's eyes and keys. */
  tellFocus(focused: boolean): void {
    if (this.#preloadWorld) this.#deliver(this.#preloadWorld, { kind: 'focus', focused });
  }

  /** Reaches the document that is there now; one that is still to come hears nothing of it. */
  send(channel: string, ...args: unknown[]): void {
    if (this.#preloadWorld) this.#deliver(this.#preloadWorld, { kind: 'message', channel, args });
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#windowOpenHandler = handler;
  }

  #mayOpen(url: string, frameName: string, features: string): boolean {
    const answer = this.#windowOpenHandler({
      url,
      frameName: frameName === '_blank' ? '' : frameName,
      features,
      disposition: features ? 'new-window' : 'foreground-tab',
      referrer: { url: this.#address, policy: 'strict-origin-when-cross-origin' },
    });
    this.#allowedWindow = answer.action === 'allow' ? { answer, url, frameName, features } : undefined;
    return answer.action === 'allow';
  }

  /** The window that the page was allowed, asked for now when a link or a form opened it. */
  takeAllowedWindow(): NewWindow | undefined {
    if (!this.#allowedWindow) this.#mayOpen(this.#lastOpened, '', '');
    const allowed = this.#allowedWindow;
    this.#allowedWindow = undefined;
    return allowed;
  }

  loadURL(address: string): Promise<void> {
    this.#firstAddress.resolve(address);
    const loading = this.#load(address);
    loading.catch(() => {});
    return loading;
  }

  async #load(address: string): Promise<void> {
    this.#loading = true;
    const target = await this.attached;
    const finished = this.#until('did-finish-load');
    finished.catch(() => {});
    this.#sentByApp = true;
    const { errorText, loaderId } = await target.send('Page.navigate', { url: inBrowser(address) });
    // Neither a failure nor a place within the same document loads anything.
    if (errorText || !loaderId) this.#stopLoading();
    if (errorText) throw new Error(`${errorText.replace('net::', '')} loading '${address}'`);
    if (loaderId) await finished;
  }
  #stopLoading(): void {
    this.#loading = false;
    this.emit('did-stop-loading');
  }
  /** Fails when the page ends before that. */
  #until = (event: string) => once(this, event, { signal: this.#life.signal });

  reload(ignoreCache = false): void {
    this.do(async (target) => {
      this.#sentByApp = true;
      await target.send('Page.reload', { ignoreCache });
    });
  }

  async executeJavaScript(expression: string, userGesture = false): Promise<unknown> {
    const target = await this.attached;
    if (this.#loading) await this.#until('did-stop-loading');
    const { result, exceptionDetails } = await target.send('Runtime.evaluate', {
      expression,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  getURL = () => this.#address;
  getTitle = () => this.#title;
  isLoadingMainFrame = () => this.#loading;
  isDestroyed = () => this.#life.signal.aborted;
  get mainFrame(): Electron.WebFrameMain {
    return mainFrameAt(this.#address);
  }

  /** Does something with the page once it is there; a page that has gone needs nothing done. */
  protected do(action: (target: Target) => Promise<unknown>): void {
    this.attached.then(action).catch(() => {});
  }
  bringToFront(): void {
    this.do((target) => target.send('Page.bringToFront'));
  }
  /** Closes the page, unless it keeps itself open. */
  close(): void {
    this.do(async (target) => {
      await this.#staying;
      await target.send('Page.close');
    });
  }

  /** Called once the browser has closed the page. */
  end(): void {
    this.#life.abort();
    pages.delete(this);
    this.#attached.reject(new Error('The window was closed.'));
    this.emit('destroyed', {});
  }
}
