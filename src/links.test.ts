/*
 * Puts links through the URL parser into pathToOpen. The parser resolves ".." first, so
 * "/app/../settings" arrives as "/settings" and is refused; the part after "#" is left out of the
 * result.
 */
import { expect, it } from 'vitest';
import { pathToOpen } from './links.ts';

it.each([
  ['halvovarno://open/app', '/app'],
  ['halvovarno://open/app/tickets/abc?x=1#part', '/app/tickets/abc?x=1'],
  ['halvovarno://open/app/file.pdf', undefined],
  ['halvovarno://open/app/../settings', undefined],
  ['halvovarno://open/settings', undefined],
  ['halvovarno://open/application', undefined],
  ['halvovarno://auth/app', undefined],
  ['https://open/app', undefined],
])('%s opens %s', (link, path) => {
  expect(pathToOpen(new URL(link))).toBe(path);
});
