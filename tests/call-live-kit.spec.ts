/** The same calls by way of a LiveKit server. */

import { withDevices } from './support/calls/devices.ts';
import { LIVE_KIT, openLiveKit } from './support/calls/live-kit.ts';
import { testMedia } from './support/calls/media-tests.ts';
import { test } from './support/test.ts';

test.use({
  ...withDevices,
  serverSettings: {
    VARNO_LIVEKIT_URL: LIVE_KIT.url,
    VARNO_LIVEKIT_KEY: LIVE_KIT.key,
    VARNO_LIVEKIT_SECRET: LIVE_KIT.secret,
  },
});

let liveKit: Awaited<ReturnType<typeof openLiveKit>>;
test.beforeAll(async ({ browser }) => {
  liveKit = await openLiveKit(browser);
});
test.afterAll(() => liveKit.close());

// This line runs while the tests are being collected, before beforeAll has filled liveKit. The
// arrow function puts off reading the variable until a context is to be served.
testMedia((context) => liveKit.serve(context));
