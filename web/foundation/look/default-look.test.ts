/*
 * Follows the default look from an unused device to the arrival of an account's record. Storage
 * links the two modules: one leaves the look and a mark there, the other reads the look when it
 * starts.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppearancePrefs } from '#shared/vocabulary/appearance.ts';

const ASKED: AppearancePrefs = {
  theme: 'sage',
  followDevice: false,
  textSize: 'normal',
  density: 'comfortable',
  motion: 'gentle',
};
const request = vi.fn<() => Promise<Response>>();

beforeEach(() => {
  localStorage.clear();
  request.mockReset();
  vi.stubGlobal('fetch', request);
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener: () => {} }));
  vi.resetModules();
});

async function start() {
  const { startAppearance } = await import('#web/foundation/look/appearance.ts');
  const look = await import('./default-look.ts');
  // Has to come before `startAppearance`, which shows whatever look is stored by then.
  look.applyDefaultLook();
  startAppearance();
  return look;
}

const shown = () => document.documentElement.dataset.theme;
const isDefault = () => localStorage.getItem('varno.defaultLook') === '1';

test('a new device starts in glass, without telling any account', async () => {
  const { preferServerLook } = await start();
  expect([shown(), isDefault()]).toEqual(['glass', true]);
  // Without a record the stored default is applied again and its mark stays; a record clears the
  // mark and replaces the look.
  preferServerLook(null);
  expect([shown(), isDefault()]).toEqual(['glass', true]);
  preferServerLook(ASKED);
  expect([shown(), isDefault()]).toEqual(['sage', false]);
  expect(request).not.toHaveBeenCalled();
});

test.each(['halvo.appearance', 'ketto.theme'])('a look chosen before, under %s, stays', async (key) => {
  // The older key holds the bare name of a theme, the other one JSON. Either keeps the default
  // from being set, so there is no mark and `preferServerLook(null)` leaves the entry as it was.
  localStorage.setItem(key, key === 'ketto.theme' ? 'ink' : JSON.stringify({ theme: 'ink' }));
  const { preferServerLook } = await start();
  preferServerLook(null);
  expect(isDefault()).toBe(false);
  expect(localStorage.getItem(key)).toContain('ink');
});
