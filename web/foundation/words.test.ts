/*
 * Swaps entries of `WORD_LOADERS` for small catalogues, switches with `setLanguage` and reads the
 * resulting texts, page attributes and remembered choice. The language in use is state of the
 * module that all tests share, so a stub has to be in place before the switch that loads it, and
 * each test ends with a return to English. Expected texts spell out the invisible direction marks
 * as escapes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startInLanguage } from './start-language.ts';
import {
  currentLanguage,
  deviceLanguage,
  englishOf,
  languageName,
  setLanguage,
  startLanguage,
  translate,
  translateAround,
  translateSaid,
  unmarked,
  WORD_LOADERS,
  withCommas,
  withDots,
} from './words.ts';

/**
 * A copy, since the tests overwrite entries of the exported object itself.
 */
const original = { ...WORD_LOADERS };
afterEach(async () => {
  vi.restoreAllMocks();
  Object.assign(WORD_LOADERS, original);
  // Comes after the loaders are back. It also puts `en` in the place of the remembered choice,
  // which a later test reads.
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
  // An empty catalogue still turns the direction. "Save" gets no marks, as it holds nothing but
  // word characters.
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
  // Only the untranslated text with a full stop is wrapped, from U+2066 to U+2069. "Team chat" has
  // a translation and needs no marks of its own.
  expect(shown).toEqual(['\u2066Saved.\u2069', 'محادثة الفريق', 'Save']);
  await setLanguage('en');
  expect(translate('Saved.')).toBe('Saved.');
});

test('in a page from right to left, each value keeps its own order', async () => {
  WORD_LOADERS['./ar.json'] = async () => ({
    'Call {phone}, {n}': 'اتصل بـ {phone}، {n}',
    '#{name} is now private': '#{name} خاصة الآن',
    ', ': '، ',
    'Posts in #sales, see https://example.com/a': 'ينشر في #sales، انظر https://example.com/a',
    'Such as info@ or ann@example.com.': 'مثل info@ أو ann@example.com.',
  });
  const phone = '+44 20 7946 0018';
  // A function, so that the same calls run once in English and once in Arabic.
  const shown = () => [
    translate('Call {phone}, {n}', { phone, n: 2 }),
    translate('#{name} is now private', { name: 'front-desk' }),
    withCommas(['Acme Inc.', '', 'Ann']),
    withDots([false, 'Ann']),
    translateAround('Call {phone}, {n}', 'phone', { n: 2 }),
    translate('Posts in #sales, see https://example.com/a'),
    translate('Such as info@ or ann@example.com.'),
  ];
  expect(shown()).toEqual([
    'Call +44 20 7946 0018, 2',
    '#front-desk is now private',
    'Acme Inc., Ann',
    'Ann',
    ['Call ', ', 2'],
    'Posts in #sales, see https://example.com/a',
    'Such as info@ or ann@example.com.',
  ]);
  await setLanguage('ar');
  // Strings are wrapped and the number 2 is not. A sign before a placeholder goes inside the marks
  // with its value, as in "#front-desk". The two pieces around the phone have lost the marks that
  // stood at the cut.
  expect(shown()).toEqual([
    'اتصل بـ \u2068+44 20 7946 0018\u2069، 2',
    '\u2068#front-desk\u2069 خاصة الآن',
    '\u2068Acme Inc.\u2069، \u2068Ann\u2069',
    '\u2068Ann\u2069',
    ['اتصل بـ ', '، 2'],
    'ينشر في \u2068#sales\u2069، انظر https://example.com/a',
    'مثل \u2068info@\u2069 أو ann@example.com.',
  ]);
  expect(unmarked(withCommas(['Ann']))).toBe('Ann');
  // A list of names inside of a line still begins on the right.
  expect(withDots([withCommas(['Ann', 'Ben'])])).toBe('\u2067\u2068Ann\u2069، \u2068Ben\u2069\u2069');
});

test('an Arabic noun follows the number before it', async () => {
  WORD_LOADERS['./ar.json'] = async () => ({
    '{n} days': '{n} أيام',
    '{n} of {max} words': '{n} من {max} كلمات',
    'After {n} days': 'بعد {n} يومًا',
    '{n} mailboxes': '{n} صناديق بريد',
  });
  await setLanguage('ar');
  // The last two digits decide from 3 on: 103 counts like 3, and 111 like 11. 100 and 102 take the
  // singular, while 0 and 2 keep the noun as the catalogue has it.
  const days = [0, 2, 3, 10, 11, 99, 100, 102, 103, 111].map((n) => translate('{n} days', { n }));
  expect(days).toEqual([
    '0 أيام',
    '2 أيام',
    '3 أيام',
    '10 أيام',
    '11 يومًا',
    '99 يومًا',
    '100 يوم',
    '102 يوم',
    '103 أيام',
    '111 يومًا',
  ]);
  // The noun follows 500, the number right before it, and not the 1.
  expect(translate('{n} of {max} words', { n: 1, max: 500 })).toBe('1 من 500 كلمة');
  expect(translate('After {n} days', { n: 7 })).toBe('بعد 7 أيام');
  expect(translate('{n} mailboxes', { n: 20 })).toBe('20 صندوق بريد');
});

test('of two languages asked for, the newest stays, whichever comes first', async () => {
  const german = Promise.withResolvers<Record<string, string>>();
  WORD_LOADERS['./de.json'] = () => german.promise;
  WORD_LOADERS['./fr.json'] = async () => ({ Save: 'Enregistrer' });
  const slow = setLanguage('de');
  await setLanguage('fr');
  // German was asked for first, so its turn is lower than the one already shown. `setLanguage`
  // returns before it touches the words or the remembered choice.
  german.resolve({ Save: 'Speichern' });
  await slow;
  expect(page()).toMatchObject({ language: 'fr', save: 'Enregistrer' });
  expect(startLanguage()).toBe('fr');
});

test('a language whose words do not come changes nothing', async () => {
  WORD_LOADERS['./ur.json'] = () => Promise.reject(new Error('offline'));
  // The loader fails before anything is assigned, so words, direction and remembered choice all
  // stay as they were.
  await expect(setLanguage('ur')).rejects.toThrow('offline');
  expect(page()).toMatchObject({ language: 'en', dir: 'ltr' });
  expect(startLanguage()).toBe('en');
});

test('words that did not come at the start are asked for again, unless somebody chose or writes', async () => {
  vi.useFakeTimers();
  let isOffline = true;
  const load = vi.fn(async () => {
    if (isOffline) throw new Error('offline');
    return { Save: 'Speichern' };
  });
  WORD_LOADERS['./de.json'] = load;
  // Resolves although the loader throws, and leaves the page in English.
  await startInLanguage('de');
  expect(page()).toMatchObject({ language: 'en' });
  isOffline = false;
  const box = document.body.appendChild(document.createElement('textarea'));
  box.focus();
  window.dispatchEvent(new Event('online'));
  // Gives a second request the chance to show itself. With the focus in a text box, the `online`
  // event must not lead to one.
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledOnce();
  box.remove();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(page()).toMatchObject({ language: 'de', save: 'Speichern' });

  isOffline = true;
  await setLanguage('en');
  await startInLanguage('de');
  // English is in use already, but asking for it counts as a choice. The German words could load
  // from here on and still must not replace it.
  await setLanguage('en');
  isOffline = false;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(currentLanguage()).toBe('en');
  vi.useRealTimers();
});

test('following the device forgets the language that was chosen here', async () => {
  // `xx` is no language of ours and is passed over; `fil-PH` is the next one and leads to `tl`.
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['xx', 'fil-PH', 'en']);
  await setLanguage('pl');
  expect([startLanguage(), deviceLanguage()]).toEqual(['pl', 'tl']);
  await setLanguage(null);
  // Null is what gets remembered, not the `tl` that it led to, so a later change of the device's
  // languages still counts.
  expect([startLanguage(), currentLanguage()]).toEqual([null, 'tl']);
});

test('languages are named in the language in use', async () => {
  expect([languageName('zh'), languageName('tl')]).toEqual(['Chinese (Simplified)', 'Tagalog']);
  await setLanguage('de');
  // German comes under its own name from our table, the other two from `Intl.DisplayNames` in
  // German.
  expect([languageName('de'), languageName('fr'), languageName('ru')]).toEqual([
    'Deutsch',
    'Französisch',
    'Russisch',
  ]);
});

test('what the server said in English is shown in the language of the page', async () => {
  WORD_LOADERS['./de.json'] = async () => ({
    'This poll is closed.': 'Diese Umfrage ist geschlossen.',
    '{name} has it.': '{name} hat es.',
    'There is a category called “{name}” already.': 'Eine Kategorie namens „{name}“ gibt es schon.',
    'There is a category {name}.': 'Es gibt eine Kategorie {name}.',
  });
  // While English is in use no catalogue is loaded, so the sentence comes back as it is.
  expect(translateSaid('This poll is closed.')).toBe('This poll is closed.');
  await setLanguage('de');
  expect(translateSaid('This poll is closed.')).toBe('Diese Umfrage ist geschlossen.');
  // The shorter pattern "There is a category {name}." would fit as well, but the one with more
  // fixed words has to win. The value keeps its brackets and its bar.
  expect(translateSaid('There is a category called “Tax (2 | 3)” already.')).toBe(
    'Eine Kategorie namens „Tax (2 | 3)“ gibt es schon.',
  );
  expect(translateSaid('Ann has it.')).toBe('Ann has it.');
  // The comparison ignores case and punctuation, so neither the small "d" nor the lacking full
  // stop matters.
  expect(englishOf('diese umfrage ist geschlossen')).toBe('This poll is closed.');
  expect(englishOf('Was ist das?')).toBeUndefined();
  // In a key, what follows a bar is not shown. Text that no catalogue has is never looked up as a
  // key, so it keeps everything.
  expect(translateSaid('Tea | or coffee?')).toBe('Tea | or coffee?');
});
