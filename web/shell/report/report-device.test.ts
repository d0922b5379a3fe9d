/*
 * Checks the labels that `reportDeviceLabel` makes of typical user agents.
 */
import { expect, test } from 'vitest';
import { reportDeviceLabel } from './report-device.ts';

// The Edge row also names Chrome, and the iPhone row Mac OS X: both guard the order of the
// patterns.
test.each([
  ['Edge 141 on Windows', '(Windows NT 10.0) AppleWebKit/537.36 Chrome/141.0.0.0 Safari/537.36 Edg/141.0.3'],
  ['Safari 18 on iOS', '(iPhone; CPU iPhone OS 18_6 like Mac OS X) Version/18.6 Mobile/15E148 Safari/604.1'],
  ['Chrome 141 on Android', '(Linux; Android 16) AppleWebKit/537.36 Chrome/141.0.0.0 Mobile Safari/537.36'],
  ['Firefox 143 on macOS', '(Macintosh; Intel Mac OS X 10.15; rv:143.0) Gecko/20100101 Firefox/143.0'],
  ['A browser on another system', 'curl/8'],
])('%s', (label, userAgent) => {
  expect(reportDeviceLabel(`Mozilla/5.0 ${userAgent}`)).toBe(label);
});
