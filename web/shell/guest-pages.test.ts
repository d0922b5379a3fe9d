/*
 * Checks whole paths against `isOpenToGuests`: a slash at the end changes nothing, while
 * `/app/chat` stays closed although pages below it are open.
 */
import { expect, test } from 'vitest';
import { isOpenToGuests } from './guest-pages.ts';

test.each([
  ['/app', true],
  ['/app/', true],
  ['/app/notifications/', true],
  ['/app/language', true],
  ['/app/chat/scheduled', true],
  ['/app/chat/5f1c/', true],
  ['/app/chat', false],
  ['/app/chat/5f1c/files', false],
  ['/app/inbox', false],
  ['/app/homes', false],
  ['/application', false],
])('%s is open to guests: %s', (path, isOpen) => {
  expect(isOpenToGuests(path)).toBe(isOpen);
});
