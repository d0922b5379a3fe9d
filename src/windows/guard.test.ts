/*
 * Pins down two decisions with tables of URLs: which addresses are handed to the system, and what
 * kind of window an address becomes when a page asks to open it.
 */
import { expect, it } from 'vitest';
import { isOutside, newWindowKind } from './guard.ts';

// The scheme alone does not decide: a tel: address with a space and a mailto: address with a
// subject are refused. An https address inside a javascript: one does not count.
it.each([
  ['https://example.com/?a=b#c', true],
  ['HTTP://example.com', true],
  ['tel:+4917012345,,12', true],
  ['tel:0170 12345', false],
  ['mailto:ana@example.com', true],
  ['mailto:ana@example.com?subject=Hello', false],
  ['sms:+4917012345', true],
  ['file:///etc/passwd', false],
  ['ms-settings:', false],
  ['app://varno/app', false],
  ['javascript:alert(1)//https://example.com', false],
])('hands %s to the system: %s', (url, expected) => {
  expect(isOutside(url)).toBe(expected);
});

const app = 'app://varno';

it.each([
  [`${app}/present-window/a?b=c`, `${app}/app`, 'presentation'],
  [`${app}/app/tickets/t-1/print/m_2`, `${app}/app/tickets/t-1`, 'print-page'],
  [`${app}/api/v1/tickets/t-1/messages/m_2/print.pdf`, `${app}/app`, 'print-file'],
  [`${app}/api/v1/tickets/t-1/messages/m_2/print.pdf?tz=Europe%2FLondon`, `${app}/app`, 'print-file'],
  [`${app}/app/tickets/t-1/print/m_2?x=1`, `${app}/app`, 'other'],
  [`${app}/app`, `${app}/app`, 'other'],
  [`${app}.example.com/present-window/a`, `${app}/app`, 'other'],
  [`${app}/present-window/a`, 'https://example.com/', 'other'],
  [`${app}/present-window/a`, `${app}.example.com/`, 'other'],
])('opening %s from %s is %s', (url, asker, kind) => {
  expect(newWindowKind(url, asker)).toBe(kind);
});
