/*
 * Checks which pushes the desktop app shows and sounds, and when its badge is read anew. Each test
 * loads the module afresh behind a stubbed bridge, fetch and Audio, then moves a fake clock to let
 * the badge timer run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const notify = vi.fn<() => void>();
const setBadge = vi.fn<(count: number) => void>();
const play = vi.fn<(address: string) => void>();
const fetch = vi.fn<() => Promise<Response>>(async () => Response.json({ badge: 7 }));

/** The page in the desktop app. */
async function desktopPage() {
  vi.stubGlobal('varnoDesktop', { notify, setBadge });
  return import('./desktop-push.ts');
}

beforeEach(() => {
  vi.useFakeTimers();
  // The organization with cards and the badge timer are module state, which would otherwise leak
  // into the next test.
  vi.resetModules();
  vi.clearAllMocks();
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal(
    'Audio',
    class {
      constructor(address: string) {
        play(address);
      }
      pause = () => {};
      /**
       * Playback fails, but the constructor has already noted the address, so tones count once
       * they are begun.
       */
      play = () => Promise.reject(new Error('not allowed'));
    },
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const mention = { kind: 'mention', orgId: 'ours' };
const reminder = { kind: 'reminder', orgId: 'ours' };

test.each([
  ['what a card tells only counts', 'ours', { data: mention, sound: true, tone: 'pop' }, 0, 0],
  ['no card tells of another organization', 'theirs', { data: mention, sound: true, tone: 'pop' }, 1, 1],
  ['what no card tells is shown', 'ours', { data: reminder, sound: true, tone: 'pop' }, 1, 1],
  ['without cards all is shown', null, { data: mention, sound: true, tone: 'pop' }, 1, 1],
  ['an unknown tone is silent', null, { sound: true, tone: '../secret' }, 1, 0],
  ['sounds can be off', null, { sound: false, tone: 'pop' }, 1, 0],
])('%s', async (_what, active, push, shown, sounded) => {
  const { setAppActive, showDesktopPush } = await desktopPage();
  setAppActive(active);
  showDesktopPush(push);
  expect(notify).toHaveBeenCalledTimes(shown);
  expect(play).toHaveBeenCalledTimes(sounded);
  // Even a delay of 0 goes through a timer and then promises; the async advance runs both.
  await vi.advanceTimersByTimeAsync(0);
  // A push is either notified or refreshes the badge, not both here.
  expect(setBadge.mock.calls).toEqual(shown ? [] : [[7]]);
});

test('wishes for a new badge within the delay become one question', async () => {
  const { refreshDesktopBadge } = await desktopPage();
  refreshDesktopBadge();
  refreshDesktopBadge();
  // The second call clears the first one's timer, so one fetch remains, due at 1500 ms.
  await vi.advanceTimersByTimeAsync(1500);
  expect(fetch).toHaveBeenCalledOnce();
  expect(setBadge).toHaveBeenCalledWith(7);
});
