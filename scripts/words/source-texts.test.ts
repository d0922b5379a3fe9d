/*
 * Checks both results of `readTexts` on small sources: the keys it gathers from marked texts, and
 * the faults it reports for texts that people would read unmarked. The last table holds code that
 * shows values or marked English and must give no fault.
 */
import { expect, test } from 'vitest';
import { readTexts } from './source-texts.ts';

test.each([
  ["translate('Save')", ['Save']],
  ["translate(open ? 'Open' : `Closed`, { n })", ['Open', 'Closed']],
  ["const state = (open && 'Open') || ('Closed' as Word); translate(state)", ['Open', 'Closed']],
  ["translate(labels[colour]); const labels = { a: wordKey('Amber') }", ['Amber']],
  [
    "<p title={translate('It’s “{name}”', { name })}>{n > 1 && translate(' and ')}</p>",
    ['It’s “{name}”', ' and '],
  ],
  ["inEnglish('Glass'); other('Not shown')", []],
])('%s holds %j', (source, keys) => {
  // The function around the source matters: a `translate` call outside any function is itself a
  // fault, and `faults` must stay empty here.
  expect(readTexts('page.tsx', `function Page() { ${source} }`)).toEqual({ keys, faults: [] });
});

test.each([
  ['<p>\n  Save &amp; close\n</p>', 'Save   close'],
  ["<p>{busy ? 'Saving…' : saved}</p>", 'Saving…'],
  ['<p>{`${n} unread`}</p>', '… unread'],
  ['<input placeholder="Search" />', 'Search'],
  ['<Button aria-label={`Open ${name}`} />', 'Open …'],
  ["toast(saved ? text : 'Not saved')", 'Not saved'],
  ["const tabs = [{ value, label: 'Mine' }]", 'Mine'],
  ["const labels = { a: translate('Amber') }", "translate('Amber')"],
  ['names.map((name) => wordKey(name))', 'wordKey(name)'],
  ['names.map(wordKey)', 'names.map(wordKey)'],
])('%s needs a mark', (source, text) => {
  expect(readTexts('page.tsx', `\n${source}`).faults).toMatchObject([{ line: 2, text }]);
});

test.each([
  '<p className="wide">{name}, {n} · <code>{code}</code>&nbsp;</p>',
  "<p>{inEnglish('Glass')} {count > 0 && <b>{count}</b>}</p>",
  '<>{/* a note */}</>',
])('%s needs no mark', (source) => {
  expect(readTexts('page.tsx', source).faults).toEqual([]);
});
