/*
 * Checks which screen is taken for the TV, and how slides get to a screen plugged into a phone and
 * away again. The second test uses a fake display whose `note` functions write their calls into
 * `told`, so the order of the calls is compared as well. Promises resolved by hand decide when the
 * staging of a file is finished.
 */
import { expect, test, vi } from 'vitest';
import type { PhoneDisplay } from '#web/foundation/host/phone-display.ts';
import { showOnPhoneDisplay } from './phone-display.ts';
import { type OtherScreen, tvAmong } from './slide-window.ts';

const screen = (availWidth: number, more: Partial<OtherScreen> = {}): OtherScreen => ({
  availWidth,
  availHeight: 1000,
  availLeft: 0,
  availTop: 0,
  isPrimary: false,
  ...more,
});

test('the TV is the largest screen on which nobody works', () => {
  const [own, desk, tv, small] = [screen(1280), screen(4000, { isPrimary: true }), screen(1920), screen(800)];
  expect(tvAmong({ currentScreen: own, screens: [own] })).toBeNull();
  // `desk` is the primary screen and would be passed over, but it is the only other one, so it is
  // taken.
  expect(tvAmong({ currentScreen: own, screens: [own, desk] })).toBe(desk);
  // Of the screens that are not primary, 1920 × 1000 beats 800 × 1000; `desk` is out despite its
  // 4000 × 1000.
  expect(tvAmong({ currentScreen: own, screens: [own, small, desk, tv] })).toBe(tv);
});

test("a phone's screen gets the slides, also when it comes later, and nothing stays on the phone", async () => {
  const staging = Promise.withResolvers<string>();
  let connect: (isConnected: boolean) => void = () => {};
  const told: unknown[] = [];
  const note =
    (what: string) =>
    (...values: unknown[]) => {
      told.push([what, ...values]);
    };
  const display: PhoneDisplay = {
    status: async () => ({ connected: false }),
    onChange: (listener) => {
      connect = listener;
      return note('stop');
    },
    keepAwake: note('awake'),
    stageFile: () => staging.promise,
    show: async (slides) => note('show')(slides),
    post: note('post'),
    hide: note('hide'),
    unstageFile: note('unstage'),
  };
  const events = { onConnected: note('connected'), onShown: note('shown') };
  const slides = { bytes: new ArrayBuffer(4), key: 'talk' };
  const end = showOnPhoneDisplay(display, slides, events);
  // This change arrives before the answer of `status`, which says false. The older answer must be
  // dropped, so `connected` is expected only once.
  connect(true);
  staging.resolve('file:///talk.pdf');
  await vi.waitFor(() => expect(told.at(-1)).toEqual(['shown']));
  expect(told).toEqual([
    ['awake', true],
    ['connected', true],
    ['show', { key: 'talk', fileUrl: 'file:///talk.pdf' }],
    ['shown'],
  ]);
  told.length = 0;
  end();
  expect(told).toEqual([['stop'], ['awake', false], ['hide'], ['unstage', 'talk']]);

  told.length = 0;
  const later = Promise.withResolvers<string>();
  const endEarly = showOnPhoneDisplay({ ...display, stageFile: () => later.promise }, slides, events);
  // Ended while the file is still being staged: there is nothing to unstage yet, so that has to
  // follow once the address arrives, and the slides are never shown.
  endEarly();
  later.resolve('file:///talk.pdf');
  await vi.waitFor(() => expect(told.at(-1)).toEqual(['unstage', 'talk']));
  expect(told).not.toContainEqual(['shown']);
});
