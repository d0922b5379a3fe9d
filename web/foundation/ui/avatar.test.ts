/*
 * Pins the initials and tints that names yield, blank names and surrogate pairs included.
 */
import { expect, test } from 'vitest';
import { avatarInitials, avatarTint } from './avatar.tsx';

test.each([
  ['  anna  maria   van dijk ', 'AD'],
  ['Ben', 'B'],
  ['Ann (she/her)', 'A('],
  ['Marlow & Finch', 'MF'],
  ['… !?', '?'],
  ['', '?'],
  ['𝒜da 😀 Ωmega', '𝒜Ω'],
  ['李 小龙', '李小'],
])('%j has the initials %s', (name, initials) => {
  expect(avatarInitials(name)).toBe(initials);
});

test('a seed keeps its tint', () => {
  // One letter hashes to its own code: 'a' is 97, and 97 % 6 = 1 picks mint.
  expect(['', 'a', 'b', 'Helen Ashworth'].map(avatarTint)).toEqual(['sky', 'mint', 'peach', 'peach']);
});
