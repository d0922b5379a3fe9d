/*
 * Checks that the channel to a phone's screen sends only while a screen is connected, with a
 * hand-made display whose answers the test times itself.
 */
import { expect, test, vi } from 'vitest';
import type { PhoneDisplay } from '#web/foundation/host/phone-display.ts';
import { openPresentationChannel } from './display-channel.ts';

test("a phone's second screen hears the presenter while it is there, and a late answer changes nothing", async () => {
  const status = Promise.withResolvers<{ connected: boolean }>();
  const post = vi.fn<PhoneDisplay['post']>();
  let tell = (_connected: boolean) => {};
  const stop = vi.fn<() => void>();
  const display: Partial<PhoneDisplay> = {
    status: () => status.promise,
    post,
    onChange: (listener) => {
      tell = listener;
      return stop;
    },
  };
  const channel = openPresentationChannel('talk', display as PhoneDisplay);
  channel.post({ t: 'slide', slide: 1 });
  // The change comes before the status answer, so the later false must not undo it. Slide 1 was
  // too early and slide 3 is too late, which leaves slide 2.
  tell(true);
  status.resolve({ connected: false });
  await status.promise;
  channel.post({ t: 'slide', slide: 2 });
  tell(false);
  channel.post({ t: 'slide', slide: 3 });
  expect(post.mock.calls).toEqual([[{ t: 'slide', slide: 2 }]]);
  channel.close();
  expect(stop).toHaveBeenCalledTimes(1);
});
