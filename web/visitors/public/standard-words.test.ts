/*
 * Checks that `firstWordsOf` decides for each text by itself: standard words are translated, words
 * of the team stay as written.
 */
import { afterEach, expect, test } from 'vitest';
import { STANDARD_WORDS } from '#shared/vocabulary/live-chat.ts';
import { setLanguage } from '#web/foundation/words.ts';
import { firstWordsOf } from './standard-words.ts';

// The language holds for the whole module, so a later test would otherwise still run in German.
afterEach(() => setLanguage('en'));

test('a chat greets in the visitor’s language until the team has written a greeting of its own', async () => {
  await setLanguage('de');
  // Only `awayText` differs from the standard, so only the greeting is translated.
  const { greeting, awayText } = firstWordsOf({ ...STANDARD_WORDS, awayText: 'Back on Monday!' });
  expect(greeting).toBe('Guten Tag! Wie können wir helfen?');
  expect(awayText).toBe('Back on Monday!');
});
