/*
 * Checks four helpers of the support console without rendering a component: the clean-up of typed
 * codes, the bar widths for hidden items, the reason why a fix is blocked, and the stored visit
 * that must go on sign-out.
 */
import { expect, test } from 'vitest';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { supportCodeDigits } from './entry/code-boxes.tsx';
import { hiddenItemBars } from './panes/hidden-item.tsx';
import { storedSupportVisit } from './visit-scope.ts';
import { fixBlockedReason } from './window/fix-words.ts';

test.each([
  ['1234 5678', '12345678'],
  [' 12-34-56-78 9', '12345678'],
  ['code: 1234', '1234'],
])('of “%s” the boxes take %s', (text, digits) => {
  expect(supportCodeDigits(text)).toBe(digits);
});

test('what stands for a hidden item is the same on every machine', () => {
  // With the hash forced to 0 both remainders are 0, which leaves the smallest widths, 45 and 20,
  // whatever the id.
  expect(hiddenItemBars('any', 0)).toEqual([45, 20]);
  // The hash of "a" is 3826002220.
  expect(hiddenItemBars('a')).toEqual([45 + (3826002220 % 46), 20 + (Math.floor(3826002220 / 46) % 41)]);
});

test.each([
  [false, 2, 'This is a Look only visit. Ask the vavado for a Look and fix code.'],
  [true, 1, 'Needs staff level 2.'],
  [true, 2, null],
])('with fixes %s and level %i: %s', (fix, level, reason) => {
  expect(fixBlockedReason({ can: { fix }, level })).toBe(reason);
});

test('signing out forgets the visit that a tab has open', () => {
  const scope = { visitId: 'visit', organizationId: 'organization' };
  storedSupportVisit.write(scope);
  // A second key lies beside the scope, so the length check at the end covers more than the visit.
  sessionStorage.setItem('varno.support.log.visit', '[]');
  expect(storedSupportVisit.read()).toEqual(scope);
  wipeDevice();
  expect(sessionStorage.length).toBe(0);
});
