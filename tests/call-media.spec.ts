/** Calls from page to page. */
import { withDevices } from './support/calls/devices.ts';
import { testMedia } from './support/calls/media-tests.ts';
import { test } from './support/test.ts';

test.use(withDevices);
testMedia();
