/*
 * Holds the edges of `isOnlyEmoji`.
 */
import { expect, test } from 'vitest';
import { isOnlyEmoji } from './only-emoji.ts';

test('only a few emoji by themselves are drawn larger', () => {
  for (const text of ['👍', ' 🎉🎉 🎉', '❤️', '👨‍👩‍👧‍👦', '👋🏽', '🇩🇪'])
    expect(isOnlyEmoji(text), text).toBe(true);
  // Digits and `#` do not count as emoji, and nine signs are one too many.
  for (const text of ['', '  ', '10', '#1', '👍 thanks', '🎉'.repeat(9)])
    expect(isOnlyEmoji(text), text).toBe(false);
});
