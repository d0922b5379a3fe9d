/*
 * Checks that names are sorted by the alphabet of the current language, and anew once that
 * language changes.
 */
import { afterEach, expect, test } from 'vitest';
import { byName } from './name-order.ts';
import { setLanguage } from './words.ts';

// The language outlives a test, so it is put back.
afterEach(() => setLanguage('en'));

test('names stand in the order of the reader’s alphabet', async () => {
  const names = () =>
    byName(['Zoe', 'ann', 'Ärzte', 'Çelik', 'Cem', 'Cuma'].map((name) => ({ name }))).map(({ name }) => name);
  // English takes Ç for a C with a mark, so the next letters decide: "Cel" before "Cem".
  expect(names()).toEqual(['ann', 'Ärzte', 'Çelik', 'Cem', 'Cuma', 'Zoe']);
  await setLanguage('tr');
  // In Turkish Ç is a letter of its own after C, so "Çelik" moves behind "Cuma".
  expect(names()).toEqual(['ann', 'Ärzte', 'Cem', 'Cuma', 'Çelik', 'Zoe']);
});
