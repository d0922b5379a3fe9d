/*
 * Checks how a request is traced to its caller: whether it was made at this very computer, under
 * which address it counts, and whose `x-forwarded-for` is believed. Requests are built by hand and
 * get their connection address from `rememberCaller`, as they have no connection. Cases change the
 * shared `settings`, which are put back after each one.
 */
import { afterEach, expect, test } from 'vitest';
import { settings } from '../settings.ts';
import { callerAddress, isFromHere, networkOf, rememberCaller } from './callers.ts';

/**
 * A shallow copy, so cases have to replace a list such as `proxies`; one changed in place would
 * stay changed.
 */
const asSet = { ...settings };
afterEach(() => void Object.assign(settings, asSet));

function request(
  address: string,
  headers: Record<string, string> = {},
  url = 'http://localhost:4310/',
): Request {
  const made = new Request(url, { headers });
  rememberCaller(made, address);
  return made;
}

test.each([
  ['127.0.0.1', {}, true],
  ['::ffff:127.0.0.1', {}, true],
  ['192.168.1.9', {}, false],
  ['127.0.0.1', { 'x-forwarded-for': '127.0.0.1' }, false],
  ['127.0.0.1', { via: '1.1 proxy' }, false],
  // A proxy that tells nothing of itself.
  ['127.0.0.1', { origin: 'https://varno.example' }, false],
  ['127.0.0.1', { referer: 'https://varno.example/app' }, false],
  ['127.0.0.1', { origin: 'http://crm.localhost:4310', referer: 'http://127.0.0.1:4310/app' }, true],
])('%s with %j asks at this computer: %s', (address, headers, isHere) => {
  expect(isFromHere(request(address, headers))).toBe(isHere);
});

test('nobody is at this computer when the server is meant for others too, or has another name', () => {
  expect(isFromHere(request('127.0.0.1', {}, 'http://evil.example/'))).toBe(false);
  settings.url = 'https://varno.example';
  expect(isFromHere(request('127.0.0.1'))).toBe(false);
  // The address goes back to localhost, so that `host` alone decides here.
  Object.assign(settings, { url: 'http://localhost:4310', host: '0.0.0.0' });
  expect(isFromHere(request('127.0.0.1'))).toBe(false);
});

test('who can choose among many addresses is one caller', () => {
  // In the second, `::` stands for one group: two before it and five after leave 8 - 7 = 1, so the
  // fourth is 7.
  const home = ['2001:db8:0:7::1', '2001:0DB8::7:ab:cd:0:9', '2001:db8:0:7:ffff:ffff:ffff:ffff'];
  expect(home.map(networkOf)).toEqual(Array(3).fill('2001:db8:0:7'));
  expect(['2001:db8::1', '::1', '203.0.113.7'].map(networkOf)).toEqual([
    '2001:db8:0:0',
    '0:0:0:0',
    '203.0.113.7',
  ]);
  // Where both kinds come in, the short ones are written like this.
  expect(networkOf('::ffff:203.0.113.7')).toBe('203.0.113.7');
});

test('only the proxies that the settings name tell for whom they ask', () => {
  const forged = { 'x-forwarded-for': '1.1.1.1, 203.0.113.7, 10.0.0.2' };
  expect(callerAddress(request('10.0.0.1', forged))).toBe('10.0.0.1');
  settings.proxies = ['10.0.0.1', '10.0.0.2'];
  expect(callerAddress(request('10.0.0.1', forged))).toBe('203.0.113.7');
  expect(callerAddress(request('10.0.0.1', { 'x-forwarded-for': 'unknown' }))).toBe('10.0.0.1');
  expect(callerAddress(request('198.51.100.4', forged))).toBe('198.51.100.4');
});

test('where others reach a server that listens on this computer alone, whoever connects is the proxy', () => {
  const passedOn = { 'x-forwarded-for': '1.1.1.1, 203.0.113.7' };
  expect(callerAddress(request('127.0.0.1', passedOn))).toBe('127.0.0.1');
  settings.url = 'https://varno.example';
  expect(callerAddress(request('127.0.0.1', passedOn))).toBe('203.0.113.7');
  settings.host = '0.0.0.0';
  expect(callerAddress(request('127.0.0.1', passedOn))).toBe('127.0.0.1');
});
