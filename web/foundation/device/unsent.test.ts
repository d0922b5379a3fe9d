/*
 * Runs the store of unsent text against localStorage and window events, from the first word to
 * signing out. Stores stay open in a map of the module for the whole run, so each test takes a key
 * of its own. localStorage is shared as well: `kept()` lists everything in it, so a test has to
 * leave it empty for the next.
 */
import { expect, test } from 'vitest';
import { unsentKeys, unsentStore } from './unsent.ts';
import { wipeDevice } from './wipe-device.ts';

type Letter = { text: string; to: string[] };
const nothing: Letter = { text: '', to: [] };
const kept = () => Object.keys(localStorage).map((key) => localStorage.getItem(key));

test('what was written is kept until it is emptied, and a window shows what another one wrote', () => {
  const letter = unsentStore('ann.1', nothing);
  letter.set({ text: 'Hello', to: [] });
  // This second call gets the store that is already open, so it shows sharing. What the device
  // holds is looked at further down.
  expect(unsentStore('ann.1', nothing).get().text).toBe('Hello');
  expect(unsentStore('ben.1', nothing).get()).toEqual(nothing);
  const [key = ''] = Object.keys(localStorage);

  // An older version kept no addresses.
  localStorage.setItem(key, '{"text":"Hello Helen"}');
  // A browser tells only the other windows of a change, so the test sends the event itself. The
  // listener lays what was kept over `empty`, which is how `to` comes back as an empty list.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  expect(letter.get()).toEqual({ text: 'Hello Helen', to: [] });
  // Still without `to`: what came from another window is shown but not written back.
  expect(kept()).toEqual(['{"text":"Hello Helen"}']);
  letter.set(nothing);
  expect(kept()).toEqual([]);
});

test('what was emptied is listed no more, whatever it was emptied with', () => {
  const letter = unsentStore('ann.4', nothing);
  letter.set({ text: 'Hello', to: [] });
  expect(unsentKeys('ann.4')).toEqual(['ann.4']);
  // A copy is not the same object as `empty`, so only comparing the two as JSON finds it empty.
  letter.set({ ...nothing });
  expect(unsentKeys('ann.4')).toEqual([]);
});

test('on a full device, words come before what is kept for speed; a page that alone has them asks before it goes', () => {
  // dispatchEvent answers false once a listener has prevented the event, which here means that the
  // page asks.
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  // Key and value together come to 5,000,000 characters, which the test counts on to leave no
  // room.
  const fill = (key: string) => localStorage.setItem(key, 'x'.repeat(5_000_000 - key.length));
  const letter = unsentStore('ann.5', nothing);
  // The key begins like a kept sidebar, so the first try fails, the wipe makes room and the second
  // try succeeds.
  fill('varno.home.1');
  letter.set({ text: 'Hello', to: [] });
  expect(kept()).toEqual(['{"text":"Hello","to":[]}']);
  expect(mayLeave()).toBe(true);
  localStorage.clear();
  // No sidebar this time: the wipe frees nothing, and the words live in memory only.
  fill('another');
  letter.set({ text: 'Hello Helen', to: [] });
  expect(mayLeave()).toBe(false);
  letter.set(nothing);
  expect(mayLeave()).toBe(true);
  localStorage.clear();
});

test('signing out wipes it, also where nobody looked since the page was loaded', () => {
  const letter = unsentStore('ann.2', nothing);
  letter.set({ text: 'Hello', to: [] });
  // Written past the store, so the map does not know it: wiping has to find it among the keys on
  // the device.
  localStorage.setItem('varno.unsent.ann.3', '{"text":"Hi"}');
  localStorage.setItem('halvovarno-help:chat:1', 'a key');
  localStorage.setItem('varno.enter-sends', 'enter');
  wipeDevice();
  expect(letter.get()).toEqual(nothing);
  expect(kept()).toEqual(['enter']);
});
