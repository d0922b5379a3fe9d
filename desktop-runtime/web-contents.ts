/** The page of a window: loads addresses, tells what happens to it and passes messages. */
import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readFileSync } from 'node:fs';
import { app } from './app.ts';
import type { NewPage } from './browser.ts';
import type { BindingCall, PausedRequest, Target } from './chromium.ts';
import { emitPreventable } from './events.ts';
import { ipcMain } from './ipc-main.ts';
import {
  type Call,
  POST,
  type Posted,
  PRELOAD_WORLD,
  pageScripts,
  RECEIVE,
  type Received,
} from './page-scripts.ts';
import { CALLS, inApp, inBrowser } from './schemes.ts';
import { defaultSession } from './session.ts';
import { fromText, toText } from './structured-text.ts';

type WindowOpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0];
export type NewWindow = { answer: Electron.WindowOpenHandlerResponse; features: string };

const pages = new Map<string, WebContents>();
let lastId = 0;

export const pageOfTarget = (targetId: string): WebContents | undefined =>
  [...pages.values()].find((page) => page.targetId === targetId);

/** Answers what a page asks and waits for. Only a page's own scripts know its secret. */
export async function answerCall(text: string): Promise<string | undefined> {
  try {
    const { secret, url, call } = fromText(text) as { secret: string; url: string; call: Call };
    const page = pages.get(secret);
    return page && toText(await page.answer(call, inApp(url)));
  } catch {
    return undefined;
  }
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

export class WebContents
  extends EventEmitter
  implements Partial<Omit<Electron.WebContents, keyof NodeJS.EventEmitter>>
{
  readonly id: number;
  readonly session = defaultSession as unknown as Electron.Session;
  targetId = '';
  readonly preferences: Electron.WebPreferences;
  #secret: string = randomUUID();
  #attached = Promise.withResolvers<Target>();
  #destroyed = false;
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

  constructor(preferences: Electron.WebPreferences = {}) {
    super();
    lastId += 1;
    this.id = lastId;
    this.preferences = preferences;
    pages.set(this.#secret, this);
    this.#attached.promise.catch(() => {});
  }

  /** Takes a new page of the browser and lets it begin with the scripts of this app in place. */
  async attach({ id, target }: NewPage): Promise<void> {
    this.targetId = id;
    this.#listen(target);
    const { preload, javascript = true } = this.preferences;
    const scripts = pageScripts({
      secret: this.#secret,
      callPath: CALLS,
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
    ]);
    await target.send('Runtime.runIfWaitingForDebugger');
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
      if (!ofMainFrame(frameId)) return;
      this.#loading = false;
      this.emit('did-stop-loading');
    });
    target.on('Page.frameNavigated', ({ frame }) => {
      // The empty document that every window begins with is none of the app's.
      if (frame.url === 'about:blank') return;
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
      const accept = emitPreventable(this, 'will-prevent-unload');
      if (!accept) app.windowStays();
      target.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
    target.on('Inspector.targetCrashed', () => {
      this.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 1 });
    });
  }

  /** A document is about to be asked for: the app may stop a page that wants to leave. */
  async #decideOn(target: Target, { requestId, request, frameId, redirectedRequestId }: PausedRequest) {
    const url = inApp(request.url);
    const isMainFrame = frameId === this.targetId;
    const frame = mainFrameAt(this.#address);
    const details = { url, isSameDocument: false, isMainFrame, frame, initiator: frame };
    const tell = (name: string) => emitPreventable(this, name, details, url, false, isMainFrame, 0, 0);
    const sentByApp = isMainFrame && this.#sentByApp;
    let stopped = false;
    if (redirectedRequestId) stopped = tell('will-redirect');
    else {
      tell('did-start-navigation');
      if (!sentByApp) stopped = tell('will-frame-navigate') || (isMainFrame && tell('will-navigate'));
    }
    if (stopped) {
      await target.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    if (sentByApp) this.#address = url;
    await defaultSession.settlePermissions(url, this, isMainFrame);
    await target.send('Fetch.continueRequest', { requestId });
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
      case 'preload-error': {
        const error = new Error(message.message);
        console.error('The preload script failed:', message.message);
        this.emit('preload-error', {}, this.preferences.preload, error);
      }
    }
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
  async answer(call: Call, url: string): Promise<unknown> {
    if (call.kind === 'open-window') return this.#mayOpen(inApp(call.address), call.name, call.features);
    return new Promise((resolve) => {
      const event = Object.defineProperty(this.#eventFrom(url), 'returnValue', { set: resolve });
      if (!ipcMain.emit(call.channel, event, ...call.args)) {
        console.warn(`Nobody answers the synchronous message '${call.channel}'.`);
        resolve(undefined);
      }
    });
  }

  #deliver({ target, contextId }: { target: Target; contextId: number }, received: Received): void {
    const expression = `${RECEIVE}(${JSON.stringify(toText(received))})`;
    // A document that has gone takes nothing any more.
    target.send('Runtime.evaluate', { expression, contextId }).catch(() => {});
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
    this.#allowedWindow = answer.action === 'allow' ? { answer, features } : undefined;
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
    const loading = this.#load(address);
    loading.catch(() => {});
    return loading;
  }

  async #load(address: string): Promise<void> {
    const target = await this.#attached.promise;
    const finished = once(this, 'did-finish-load');
    finished.catch(() => {});
    this.#sentByApp = true;
    const { errorText, loaderId } = await target.send('Page.navigate', { url: inBrowser(address) });
    this.#sentByApp = false;
    if (errorText) throw new Error(`${errorText.replace('net::', '')} loading '${address}'`);
    if (loaderId) await finished;
  }

  reload(): void {
    void this.#reload(false);
  }
  reloadIgnoringCache(): void {
    void this.#reload(true);
  }
  async #reload(ignoreCache: boolean): Promise<void> {
    const target = await this.#attached.promise;
    this.#sentByApp = true;
    await target.send('Page.reload', { ignoreCache }).finally(() => {
      this.#sentByApp = false;
    });
  }

  async executeJavaScript(expression: string, userGesture = false): Promise<unknown> {
    const target = await this.#attached.promise;
    if (this.#loading) await once(this, 'did-stop-loading');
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
  isLoading = () => this.#loading;
  isLoadingMainFrame = () => this.#loading;
  isDestroyed = () => this.#destroyed;
  get mainFrame(): Electron.WebFrameMain {
    return mainFrameAt(this.#address);
  }

  bringToFront(): void {
    void this.#tell('Page.bringToFront');
  }
  /** Closes the page, unless it keeps itself open. */
  close(): void {
    void this.#tell('Page.close');
  }
  async #tell(command: 'Page.bringToFront' | 'Page.close'): Promise<void> {
    const target = await this.#attached.promise;
    await target.send(command).catch(() => {});
  }

  /** Called for the browser, which knows a page's title first. */
  takeTitle(title: string): void {
    if (title === this.#title) return;
    this.#title = title;
    this.emit('page-title-updated', {}, title, true);
  }

  /** Called once the browser has closed the page. */
  end(): void {
    this.#destroyed = true;
    pages.delete(this.#secret);
    this.#attached.reject(new Error('The window was closed.'));
    this.emit('destroyed', {});
  }
}
