/** The browser that this app runs on, and the pages that it opens. */
import { join } from 'node:path';
import { app, chromiumSwitches, headless } from './app.ts';
import { type Chromium, startChromium, type Target } from './chromium.ts';
import { type AnswerCall, serveSchemes } from './schemes.ts';

/** A page that waits to be told what runs in it before it begins. */
export type NewPage = { id: string; target: Target };

const started = Promise.withResolvers<Chromium>();

/** A window without a page, and the windows that are waiting for theirs. */
const expected: ((page: NewPage) => void)[] = [];
let lastOpening: Promise<unknown> = Promise.resolve();

export async function startBrowser(
  answerCall: AnswerCall,
  onPageOfPage: (page: NewPage, openerId: string) => void,
): Promise<Target> {
  const chromium = startChromium(join(app.getPath('sessionData'), 'Chromium'), [
    ...(await serveSchemes(answerCall)),
    ...chromiumSwitches(),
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
    '--disable-features=Translate,MediaRouter,OptimizationHints',
    '--password-store=basic',
    ...(headless
      ? ['--disable-gpu', ...(app.commandLine.hasSwitch('screen-info') ? [] : ['--screen-info={1920x1080}'])]
      : []),
  ]);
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
  await browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  started.resolve(chromium);
  return browser;
}

/** Opens an empty window. One at a time: a new page does not tell which window it was opened for. */
export function openPage({ x, y, width, height }: Electron.Rectangle): Promise<NewPage> {
  const opening = lastOpening.then(async () => {
    const { browser, openWindow } = await started.promise;
    const page = new Promise<NewPage>((resolve) => expected.push(resolve));
    if (headless) {
      const place = { left: x, top: y, width, height };
      await browser.send('Target.createTarget', { url: 'about:blank', newWindow: true, ...place });
    } else openWindow('about:blank', `${width},${height}`);
    return page;
  });
  lastOpening = opening.catch(() => {});
  return opening;
}

export const browserTarget = async (): Promise<Target> => (await started.promise).browser;
