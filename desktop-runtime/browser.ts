/** The browser that this app runs on, and the pages that it opens. */
import { join } from 'node:path';
import { app, chromiumSwitches, headless } from './app.ts';
import { type Chromium, startChromium, type Target } from './chromium.ts';
import { preferredLanguages } from './languages.ts';
import { type AnswerCall, inBrowser, RUNTIME_PATH, serveSchemes } from './schemes.ts';

/** A page that waits to be told what runs in it before it begins. */
export type NewPage = { id: string; target: Target };

const started = Promise.withResolvers<Chromium>();

/** The windows that are waiting for their page. */
const expected: ((page: NewPage) => void)[] = [];
const nextPage = () => new Promise<NewPage>((resolve) => expected.push(resolve));
/** Without a display the browser may begin with a page, which the first window takes. */
let firstPage: Promise<NewPage> | undefined;
let lastOpening: Promise<unknown> = Promise.resolve();

const PAGES = [{ type: 'page' }];
const SWITCHES = [
  // Pages keep running at full speed unless their window says otherwise, and play sound without a click.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-popup-blocking',
  // What belongs to a browser and not to an app.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,OptimizationHints,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
  '--password-store=basic',
];
const SWITCHES_WITHOUT_DISPLAY = [
  '--disable-gpu',
  '--screen-info={1920x1080}',
  // Calls have a camera and a microphone, and a page that shares its screen shares itself.
  '--use-fake-device-for-media-stream',
  '--auto-accept-this-tab-capture',
];

export async function startBrowser(
  answerCall: AnswerCall,
  onPageOfPage: (page: NewPage, openerId: string) => void,
  preparations: ((browser: Target) => unknown)[],
): Promise<void> {
  const { switches, certified } = await serveSchemes(answerCall);
  const languages = preferredLanguages().join(',');
  const chromium = startChromium(
    join(app.getPath('sessionData'), 'Chromium'),
    [
      ...SWITCHES,
      ...(headless ? SWITCHES_WITHOUT_DISPLAY : []),
      ...(languages ? [`--accept-lang=${languages}`] : []),
      ...switches,
      // The last one counts.
      ...chromiumSwitches(),
    ],
    [headless ? 'about:blank' : '--no-startup-window'],
  );
  // Node only loads what requests and answers need with the first one: now, while the browser starts.
  void fetch('data:,');
  app.endBrowser = chromium.end;
  process.on('exit', chromium.kill);
  void chromium.exited.then(() => app.exit(1));
  const { browser, page } = chromium;
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const opened = { id: targetInfo.targetId, target: page(sessionId) };
    if (targetInfo.openerId) onPageOfPage(opened, targetInfo.openerId);
    else if (expected.length > 0) expected.shift()?.(opened);
    else opened.target.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  });
  if (headless) firstPage = nextPage();
  await Promise.all([
    certified,
    browser.send('Target.setDiscoverTargets', { discover: true, filter: PAGES }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: PAGES,
    }),
    ...preparations.map((prepare) => prepare(browser)),
  ]);
  started.resolve(chromium);
}

/**
 * Opens an empty window, for an address that it only shows later: to a window of its own, the browser adds no bars
 * as long as it stays with the origin that it began with. One at a time, because a new page does not tell which
 * window it was opened for.
 */
export function openPage(place: Electron.Rectangle, address: string): Promise<NewPage> {
  const opening = lastOpening.then(async () => {
    const { browser, openWindow } = await started.promise;
    const first = firstPage;
    firstPage = undefined;
    if (first) return first;
    const page = nextPage();
    if (headless) {
      const { x: left, y: top, width, height } = place;
      const window = { url: 'about:blank', newWindow: true, left, top, width, height };
      await browser.send('Target.createTarget', window);
    } else openWindow(new URL(RUNTIME_PATH, inBrowser(address)).href, place);
    return page;
  });
  lastOpening = opening.catch(() => {});
  return opening;
}

export const browserTarget = async (): Promise<Target> => (await started.promise).browser;
