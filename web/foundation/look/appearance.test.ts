/*
 * Runs the look through whole page starts, with network and colour scheme stubbed. The module
 * keeps its state in variables, so resetting modules and importing again stands for a new page,
 * while `localStorage` carries over what the device kept.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppearancePrefs } from '#shared/vocabulary/appearance.ts';

const shown = () => document.documentElement.dataset.theme;

let dark = false;
/**
 * Holds the listener that `startAppearance` registers, so that a test can announce a change of the
 * colour scheme itself.
 */
let deviceChanges = () => {};
const answer = vi.fn<(body: string) => Promise<Response>>();

beforeEach(() => {
  dark = false;
  localStorage.clear();
  answer.mockReset().mockImplementation(async () => new Response(null, { status: 204 }));
  vi.stubGlobal('fetch', (_: string, { body }: { body: string }) => answer(body));
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      return dark;
    },
    addEventListener: (_: string, listener: () => void) => {
      deviceChanges = listener;
    },
  }));
  vi.resetModules();
});

/** The page as it starts on this device. */
async function start() {
  const appearance = await import('./appearance.ts');
  appearance.startAppearance();
  return appearance;
}

test.each<[AppearancePrefs['theme'], boolean, string]>([
  ['glass', true, 'glassnight'],
  ['sage', true, 'evening'],
  ['ink', true, 'ink'],
  ['sage', false, 'sage'],
])('%s on a dark device, following it: %s, shows %s', async (theme, followDevice, expected) => {
  // The device is still light here, so the chosen theme shows as it is. Once dark, glass turns to
  // glassnight and sage to evening, while ink is dark already and stays.
  const { setDeviceLook } = await start();
  setDeviceLook({ theme, followDevice });
  expect(shown()).toBe(theme);
  dark = true;
  deviceChanges();
  expect(shown()).toBe(expected);
});

// An unknown value such as `huge` falls back by itself and leaves the theme beside it intact; a
// record that cannot be used falls back as a whole.
test.each<[Record<string, string>, Partial<AppearancePrefs>]>([
  [{}, { theme: 'glass', textSize: 'normal' }],
  [{ 'halvo.appearance': '{"theme":"ink","textSize":"huge"}' }, { theme: 'ink', textSize: 'normal' }],
  [{ 'halvo.appearance': 'null' }, { theme: 'glass' }],
  [{ 'halvo.appearance': '{' }, { theme: 'glass' }],
  [{ 'ketto.theme': 'mist' }, { theme: 'mist' }],
])('a device that holds %j starts with %j', async (stored, expected) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  const { storedLook } = await start();
  expect(storedLook()).toMatchObject(expected);
  expect(shown()).toBe(expected.theme);
});

test('only a choice of the person’s goes to the account, and the newest one last', async () => {
  const { setDeviceLook, setAppearance } = await start();
  setDeviceLook({ theme: 'glass' });
  expect(answer).not.toHaveBeenCalled();
  setAppearance({ theme: 'sage' });
  setAppearance({ theme: 'mist' });
  setAppearance({ density: 'compact' });
  // The first choice starts a request with sage. The other two arrive while it is under way and
  // start none; when it ends, the look has changed, so one more request carries both.
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(2));
  expect(JSON.parse(answer.mock.lastCall?.[0] ?? '')).toMatchObject({
    appearance: { theme: 'mist', density: 'compact' },
  });
});

test('a choice that could not be saved outlives the page, and is saved by the next one', async () => {
  const account = (await start()).storedLook();
  // A timeout runs after the promise callbacks already queued, so the stubbed request and what
  // follows it are done by then.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  answer.mockRejectedValueOnce(new TypeError('no network'));
  (await start()).setAppearance({ theme: 'sage' });
  await settled();
  // The new page forgets that saving failed, but the mark for an unsaved look is still in storage.
  // It makes `applyAppearance` prefer the stored sage to the account's glass and send it again.
  vi.resetModules();
  const { applyAppearance } = await start();
  applyAppearance(account);
  expect(shown()).toBe('sage');
  await settled();
  expect(answer).toHaveBeenCalledTimes(2);
  expect(JSON.parse(answer.mock.lastCall?.[0] ?? '')).toMatchObject({ appearance: { theme: 'sage' } });
  // From then on the account's is the newest.
  applyAppearance(account);
  // The successful save removed the mark, so the account's record is taken over again.
  expect(shown()).toBe('glass');
});
