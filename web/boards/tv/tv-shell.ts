/** What screens on a wall lend to the page: their remote's keys, and a picture that does not go dark. */

import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

export const tvShells = ['tizen', 'webos', 'androidtv', 'firetv'] as const;
export type TvShell = (typeof tvShells)[number];

const tvShellKey = 'lumra.tv.shell';
const tvRemoteKeys = [
  'ColorF0Red',
  'ColorF1Green',
  'ColorF2Yellow',
  'ColorF3Blue',
  'ChannelUp',
  'ChannelDown',
  '0',
];

declare global {
  interface Window {
    tizen?: {
      tvinputdevice?: { registerKeyBatch?: (keys: string[]) => void; registerKey: (key: string) => void };
      application?: { getCurrentApplication: () => { exit: () => void } };
    };
    webOS?: { platformBack?: () => void };
    webapis?: { appcommon?: ScreenSaver };
    /** For the wrapper around the page: the remote's back button. False: the page had no use for it. */
    lumraTvBack?: () => boolean;
  }
  interface WindowEventMap {
    /** Somebody leaves the board on the screen. */
    'lumra-tv-leave': Event;
  }
}

type ScreenSaver = {
  setScreenSaver: (state: unknown) => void;
  AppCommonScreenSaverState?: { SCREEN_SAVER_ON: unknown; SCREEN_SAVER_OFF: unknown };
};

/** The page runs on many screens that nobody here has seen: what one of them lacks or refuses is left out. */
function attempt(work: () => void): void {
  try {
    work();
  } catch {
    // As above.
  }
}

const asShell = (name: string | null): TvShell | null => tvShells.find((shell) => shell === name) ?? null;

/** Which wrapper the page runs in, also after it was loaded anew. Null in a browser. */
export function detectTvShell(): TvShell | null {
  const given = asShell(new URLSearchParams(location.search).get('shell'));
  if (given) keepInTab(tvShellKey, given);
  return given ?? asShell(readFromTab(tvShellKey));
}

/** Samsung's screens keep the coloured keys to themselves until a page asks for them. */
export function registerTvKeys(): void {
  const device = window.tizen?.tvinputdevice;
  if (!device) return;
  if (device.registerKeyBatch) attempt(() => device.registerKeyBatch?.(tvRemoteKeys));
  else for (const key of tvRemoteKeys) attempt(() => device.registerKey(key));
}

type BackHandler = () => boolean;
let backHandlers: BackHandler[] = [];

/** The newest one is asked first. Answers what takes it away again. */
export function pushTvBackHandler(handler: BackHandler): () => void {
  const own = () => handler();
  backHandlers.push(own);
  return () => {
    backHandlers = backHandlers.filter((one) => one !== own);
  };
}

export const runTvBackHandlers = (): boolean =>
  backHandlers.toReversed().some((handler) => {
    let isHandled = false;
    attempt(() => {
      isHandled = handler();
    });
    return isHandled;
  });
window.lumraTvBack = runTvBackHandlers;

export const leaveTvApp = (): void =>
  attempt(() => {
    if (window.tizen?.application) window.tizen.application.getCurrentApplication().exit();
    else if (window.webOS?.platformBack) window.webOS.platformBack();
    else window.close();
  });

export const leaveTvBoard = (): void => void window.dispatchEvent(new Event('lumra-tv-leave'));

const KEYS: readonly (readonly [name: string, codes: readonly number[], names: readonly string[]])[] = [
  ['Escape', [10_009, 461, 27, 8], ['GoBack', 'BrowserBack', 'XF86Back', 'Backspace']],
  ['Enter', [13, 29_443], []],
  ['ArrowLeft', [37], []],
  ['ArrowUp', [38], []],
  ['ArrowRight', [39], []],
  ['ArrowDown', [40], []],
  ['Red', [403], ['ColorF0Red']],
  ['Green', [404], ['ColorF1Green']],
  ['Yellow', [405], ['ColorF2Yellow']],
  ['Blue', [406], ['ColorF3Blue']],
  ['PageUp', [427, 33], ['ChannelUp']],
  ['PageDown', [428, 34], ['ChannelDown']],
];

/** What a key of a remote is called here, whoever made it. */
export function tvKey({ keyCode, key }: Pick<KeyboardEvent, 'keyCode' | 'key'>): string {
  const found =
    KEYS.find(([, codes]) => codes.includes(keyCode)) ?? KEYS.find(([, , names]) => names.includes(key));
  return found?.[0] ?? key;
}

/** Answers what lets the screen go dark again. */
export function keepTvAwake(): () => void {
  const letSleep = keepAwake();
  const setScreenSaver = (isOn: boolean) =>
    attempt(() => {
      const saver = window.webapis?.appcommon;
      const states = saver?.AppCommonScreenSaverState;
      if (states) saver.setScreenSaver(isOn ? states.SCREEN_SAVER_ON : states.SCREEN_SAVER_OFF);
    });
  setScreenSaver(false);
  return () => {
    letSleep();
    setScreenSaver(true);
  };
}
