/** Calls from page to page. */
import { testMedia, withDevices } from './support/calls/media-tests.ts';
import { test } from './support/test.ts';

test.use(withDevices);
testMedia();
