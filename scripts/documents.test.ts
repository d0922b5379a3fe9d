/** The documents lead newcomers, so they name what is there. */
import { globSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const textOf = (name: string) => readFileSync(name, 'utf8');
const foldersIn = (folder: string) =>
  readdirSync(folder, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));

/** As links name its headings. */
const headingsOf = (name: string) =>
  [...textOf(name).matchAll(/^##+ (.+)$/gm)].map(([, title = '']) =>
    title
      .toLowerCase()
      .replaceAll(/[^\w\s-]/g, '')
      .replaceAll(' ', '-'),
  );

test('the map has each area, and leads to the road of each', () => {
  const text = textOf('ARCHITECTURE.md');
  const map = text.slice(text.indexOf('| what people see'), text.indexOf('Around them:'));
  const [, ...rows] = map.match(/^\|.+\|$/gm) ?? [];
  // A row begins with a bar, so piece 0 is empty and `named(2)` reads the second cell: `| a | b, c
  // | d |` gives b and c.
  const named = (column: number) =>
    new Set(rows.flatMap((row) => (row.split('|')[column] ?? '').split(',').map((name) => name.trim())));
  const [pages, areas] = [named(2), named(3)];
  const isOfNoArea = (name: string) => ['foundation', 'words'].includes(name);
  expect(foldersIn('web').filter((name) => !pages.has(name) && !isOfNoArea(name))).toEqual([]);
  expect(foldersIn('server/domains').filter((name) => !areas.has(name))).toEqual([]);

  const links = [...text.matchAll(/\(([\w.]*)#([^)]+)\)/g)];
  // A link such as `(#roads)` names no file and means the map's own document. What stays in the
  // list are links to headings that do not exist.
  expect(
    links.flatMap(([link, file, place = '']) =>
      headingsOf(file || 'ARCHITECTURE.md').includes(place) ? [] : link,
    ),
  ).toEqual([]);
});

const sources = globSync([
  '*.ts',
  '{packages,web,server,src,desktop-runtime,tests,scripts}/**/*.{ts,tsx,mjs,css}',
]);
/**
 * Filled by the first test that needs it and kept for the others, as it takes reading all sources.
 */
let words: Set<string>;

test.each(['ARCHITECTURE.md', 'ROADS.md', 'CONTRIBUTING.md', 'SETTINGS.md', 'README.md'])(
  'the files and names that %s gives are there',
  (name) => {
    // Code blocks go first, or their backticks would pair up with those around single names.
    const given = [
      ...textOf(name)
        .replaceAll(/^```.*?^```/gms, '')
        .matchAll(/`([^`]+)`/g),
    ].map(([, one = '']) => one);
    // `films.ts` is enough for a file deep in a folder; the slash keeps `ilms.ts` from passing.
    const isThere = (file: string) => sources.some((one) => one.endsWith(`/${file}`) || one === file);
    expect(given.filter((one) => /^[\w./-]+\.(tsx?|mjs|css)$/.test(one) && !isThere(one))).toEqual([]);

    words ??= new Set(
      sources.flatMap((file) =>
        file === 'scripts/documents.test.ts' ? [] : (textOf(file).match(/\w+/g) ?? []),
      ),
    );
    // Takes names with a capital after the first letter: `makeFilms` is looked up, `Stage` is not.
    expect(given.filter((one) => /^[A-Za-z]+[A-Z]\w*$/.test(one) && !words.has(one))).toEqual([]);
  },
);
