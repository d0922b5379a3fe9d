/*
 * Checks that languageLabel gives both names of a language, or one when they agree, for an English
 * and a German reader.
 */
import { expect, test } from 'vitest';
import { setLanguage } from '#web/foundation/words.ts';
import { languageLabel } from './language-page.tsx';

test('languages are listed as their speakers and the reader call them', async () => {
  expect([languageLabel('en'), languageLabel('de')]).toEqual(['English', 'Deutsch · German']);
  await setLanguage('de');
  expect([languageLabel('en'), languageLabel('de')]).toEqual(['English · Englisch', 'Deutsch']);
});
