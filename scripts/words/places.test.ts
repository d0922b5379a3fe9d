/*
 * Gives `readPlaces` small pieces of source and compares what it tells about one text. Nothing in
 * them is run or has to exist: names such as `Button` are judged by their spelling alone.
 * `placeOf` takes the first place found.
 */
import { expect, test } from 'vitest';
import { readPlaces } from './places.ts';

const placeOf = (text: string, ...sources: string[]) => {
  // The second source becomes `page1.tsx`, the name by which the import in the last test finds
  // `whoText`.
  const files = sources.map((source, index) => ({ file: `web/chat/page${index || ''}.tsx`, text: source }));
  return readPlaces(files).get(text)?.[0];
};

test.each([
  ["<Button><b>{translate('Go')}</b></Button>", 'button'],
  ["<input aria-label={open ? translate('Go') : ''} />", 'read aloud'],
  ["<p>{word}</p>; const word = translate('Go');", 'text'],
  ["<h2>{labels[kind]}</h2>; const labels = { a: wordKey('Go') }", 'heading'],
  ["toast(translate('Go'))", 'notice that passes'],
  ["translate('Mark {what}', { what: translate('Go') })", 'part of “Mark {what}”'],
])('%s is read as a %s', (source, role) => {
  expect(placeOf('Go', `function Page() { ${source} }`)?.role).toBe(role);
});

test('a text comes with its line, what fills it, and its form for one', () => {
  const page = `
    import { whoText } from './page1.tsx';
    const Page = () => <p>
      {n === 1 ? translate('1 file') : translate('{n} files from {who}', { n, who: whoText(kind) })}{' '}
      {translate('in')} <b>{place}</b><Button>{translate('Open')}</Button>
    </p>;`;
  const other = "export function whoText() { return kind ? translate('you') : translate('a guest'); }";
  // `Button` ends the line, and `{n}` is left out of `values` because nothing more is known about
  // it.
  expect(placeOf('{n} files from {who}', page, other)).toMatchObject({
    line: '[1 file]/[{n} files from {who}] [in] <<place>>',
    values: ['{who} = “you” | “a guest”'],
    forOne: '1 file',
  });
});
