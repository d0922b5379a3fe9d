/** The phone app in a browser: its built pages from where they lie on a phone, on a made-up phone. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from '@playwright/test';
import { PUBLIC_SERVER } from '#shared/vocabulary/public-server.ts';
import {
  type MadeUpPhone,
  makePhone,
  type PhoneAnswers,
  type Platform,
  preparePage,
} from './made-up-phone.ts';

const SCREEN = { width: 390, height: 844 };
/** What the notch and the bar at the foot take. */
export const EDGES = { top: 47, bottom: 34 };
export const KEYBOARD = 336;

type PhoneOptions = {
  platform: Platform;
  /** Of the server. */
  address: string;
  /** Of a session that the phone holds from before. */
  token?: string;
  answers?: PhoneAnswers;
};

export type Phone = MadeUpPhone & {
  context: BrowserContext;
  page: Page;
  /** Somebody begins to type, or has ended. */
  keyboard: (isOpen: boolean) => Promise<void>;
  /** What the pages asked of their own place, where no server is. */
  lost: string[];
};

const TYPES: Readonly<Record<string, string>> = {
  html: 'text/html',
  js: 'text/javascript',
  mjs: 'text/javascript',
  css: 'text/css',
  json: 'application/json',
  svg: 'image/svg+xml',
  wasm: 'application/wasm',
};

/** A file of the app, which talks to the test's server. Paths without one are places inside the application. */
export async function appFile(path: string, address: string): Promise<{ body: Buffer; type: string }> {
  const isPlace = !/\.\w+$/.test(path);
  const ending = isPlace ? 'html' : (path.split('.').at(-1) ?? '');
  const content = await readFile(isPlace ? 'dist/phone/index.html' : join('dist/www', path));
  const type = TYPES[ending] ?? 'application/octet-stream';
  const isText = ['html', 'js'].includes(ending);
  const body = isText ? Buffer.from(content.toString().replaceAll(PUBLIC_SERVER, address)) : content;
  return { body, type };
}

/** Capacitor's own, which its program gives to each page before anything else. */
export const bridge = (platform: Platform): Promise<string> =>
  readFile(
    platform === 'ios'
      ? 'node_modules/@capacitor/ios/Capacitor/Capacitor/assets/native-bridge.js'
      : 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js',
    'utf8',
  );

export async function openPhone(
  browser: Browser,
  { platform, address, token, answers }: PhoneOptions,
): Promise<Phone> {
  const phone = makePhone(platform, answers);
  if (token) phone.holdToken(token);
  const context = await browser.newContext({ viewport: SCREEN, hasTouch: true, isMobile: true });
  const lost: string[] = [];
  await context.route('https://localhost/**', async (route) => {
    const path = decodeURIComponent(new URL(route.request().url()).pathname);
    const file = phone.files.get(path.replace('/_capacitor_file_/phone/', ''));
    if (path.startsWith('/api/')) lost.push(path);
    if (file) await route.fulfill({ body: Buffer.from(file.data, 'base64') });
    else {
      const found = await appFile(path, address).catch(() => null);
      await route.fulfill(found ? { body: found.body, contentType: found.type } : { status: 404 });
    }
  });
  // The line that tells of the development's outbox would push the pages' heads out from under the notch.
  await context.route(`${address}/api/health`, (route) =>
    route.fulfill({ json: {}, headers: { 'access-control-allow-origin': '*' } }),
  );
  await context.exposeFunction('toPhone', phone.take);
  await context.addInitScript(
    `(${preparePage})(${JSON.stringify(platform)}, ${JSON.stringify(phone.headers)})`,
  );
  await context.addInitScript(await bridge(platform));
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setSafeAreaInsetsOverride', { insets: EDGES });
  const send = (answer: object) =>
    page
      .evaluate((given) => {
        const { Capacitor } = window as unknown as { Capacitor: { fromNative: (answer: object) => void } };
        Capacitor.fromNative(given);
      }, answer)
      // That page has gone meanwhile.
      .catch(() => {});
  phone.connect(send);

  const keyboard = async (isOpen: boolean) => {
    const keyboardHeight = isOpen ? KEYBOARD : 0;
    phone.tell('Keyboard', isOpen ? 'keyboardWillShow' : 'keyboardWillHide', { keyboardHeight });
    // On Android the window shrinks, on iPhones the keyboard lies over it.
    if (platform === 'android')
      await page.setViewportSize({ ...SCREEN, height: SCREEN.height - keyboardHeight });
    phone.tell('Keyboard', isOpen ? 'keyboardDidShow' : 'keyboardDidHide', { keyboardHeight });
  };
  return { ...phone, context, page, keyboard, lost };
}
