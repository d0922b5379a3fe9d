/*
 * Checks the label for user agents that often name several browsers and systems at once.
 */
import { expect, test } from 'vitest';
import { deviceLabel } from './device-label.ts';

const WEBKIT = 'AppleWebKit/537.36 (KHTML, like Gecko)';

// The Edge row also holds Chrome/ and Safari/, so it fails if the order of the marks changes. The
// last row names no known browser or system.
test.each([
  ['Edge on Windows', `(Windows NT 10.0; Win64; x64) ${WEBKIT} Chrome/140.0.0.0 Safari/537.36 Edg/140.0.0.0`],
  ['Chrome on Android', `(Linux; Android 15; Pixel 9) ${WEBKIT} Chrome/140.0.0.0 Mobile Safari/537.36`],
  ['Safari on iPhone', `(iPad; CPU OS 18_0 like Mac OS X) ${WEBKIT} Version/18.0 Mobile/15E148 Safari/604.1`],
  ['Safari on Mac', `(Macintosh; Intel Mac OS X 10_15_7) ${WEBKIT} Version/18.0 Safari/605.1.15`],
  ['Firefox on Linux', '(X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0'],
  ['Browser', 'curl/8.0'],
])('%s', (label, system) => {
  expect(deviceLabel(`Mozilla/5.0 ${system}`)).toBe(label);
});
