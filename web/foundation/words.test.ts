import { afterEach, expect, test, vi } from 'vitest';
import {
  currentLanguage,
  deviceLanguage,
  languageName,
  setLanguage,
  startLanguage,
  translate,
  WORD_LOADERS,
} from './words.ts';

const original = { ...WORD_LOADERS };
afterEach(async () => {
  vi.restoreAllMocks();
  Object.assign(WORD_LOADERS, original);
  await setLanguage('en');
});

const page = () => ({
  language: currentLanguage(),
  lang: document.documentElement.lang,
  dir: document.documentElement.dir,
  save: translate('Save'),
});

test('the page turns with its language, also before that one is translated', async () => {
  WORD_LOADERS['./de.json'] = async () => ({ Save: 'Speichern' });
  await setLanguage('de');
  expect(page()).toEqual({ language: 'de', lang: 'de', dir: 'ltr', save: 'Speichern' });
  WORD_LOADERS['./ar.json'] = async () => ({});
  await setLanguage('ar');
  expect(page()).toEqual({ language: 'ar', lang: 'ar', dir: 'rtl', save: 'Save' });
  await setLanguage('en');
  expect(page()).toEqual({ language: 'en', lang: 'en', dir: 'ltr', save: 'Save' });
});

test('in a page from right to left, sentences without a translation keep their full stop at their end', async () => {
  WORD_LOADERS['./ar.json'] = async () => ({ 'Team chat': 'محادثة الفريق' });
  await setLanguage('ar');
  const shown = [translate('Saved.'), translate('Team chat'), translate('Save')];
  expect(shown).toEqual(['\u2066Saved.\u2069', 'محادثة الفريق', 'Save']);
  await setLanguage('en');
  expect(translate('Saved.')).toBe('Saved.');
});

test('of two languages asked for, the newest stays, whichever comes first', async () => {
  const german = Promise.withResolvers<Record<string, string>>();
  WORD_LOADERS['./de.json'] = () => german.promise;
  WORD_LOADERS['./fr.json'] = async () => ({ Save: 'Enregistrer' });
  const slow = setLanguage('de');
  await setLanguage('fr');
  german.resolve({ Save: 'Speichern' });
  await slow;
  expect(page()).toMatchObject({ language: 'fr', save: 'Enregistrer' });
  expect(startLanguage()).toBe('fr');
});

test('a language whose words do not come changes nothing', async () => {
  WORD_LOADERS['./ur.json'] = () => Promise.reject(new Error('offline'));
  await expect(setLanguage('ur')).rejects.toThrow('offline');
  expect(page()).toMatchObject({ language: 'en', dir: 'ltr' });
  expect(startLanguage()).toBe('en');
});

test('following the device forgets the language that was chosen here', async () => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['xx', 'fil-PH', 'en']);
  await setLanguage('pl');
  expect([startLanguage(), deviceLanguage()]).toEqual(['pl', 'tl']);
  await setLanguage(null);
  expect([startLanguage(), currentLanguage()]).toEqual([null, 'tl']);
});

test('languages are named in the language in use', async () => {
  expect([languageName('zh'), languageName('tl')]).toEqual(['Chinese (Simplified)', 'Tagalog']);
  await setLanguage('de');
  expect([languageName('de'), languageName('fr'), languageName('ru')]).toEqual([
    'Deutsch',
    'Französisch',
    'Russisch',
  ]);
});
