/** The documents lead newcomers, so they name what is there. */
import { globSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const textOf = (name: string) => readFileSync(name, 'utf8');
const foldersIn = (folder: string) =>
  readdirSync(folder, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));

/** As links name its headings. */
const headingsOf = (name: string) =>
  [...textOf(name).matchAll(/^## (.+)$/gm)].map(([, title = '']) =>
    title
      .toLowerCase()
      .replaceAll(/[^\w\s-]/g, '')
      .replaceAll(' ', '-'),
  );

test('the map has each area, and leads to the road of each', () => {
  const text = textOf('ARCHITECTURE.md');
  const map = text.slice(text.indexOf('| what people see'), text.indexOf('Around them:'));
  const [, ...rows] = map.match(/^\|.+\|$/gm) ?? [];
  const named = (column: number) =>
    new Set(rows.flatMap((row) => (row.split('|')[column] ?? '').split(',').map((name) => name.trim())));
  const [pages, areas] = [named(2), named(3)];
  const isOfNoArea = (name: string) => ['foundation', 'words'].includes(name);
  expect(foldersIn('web').filter((name) => !pages.has(name) && !isOfNoArea(name))).toEqual([]);
  expect(foldersIn('server/domains').filter((name) => !areas.has(name))).toEqual([]);

  const links = [...text.matchAll(/\(([\w.]*)#([^)]+)\)/g)];
  expect(
    links.flatMap(([link, file, place = '']) =>
      headingsOf(file || 'ARCHITECTURE.md').includes(place) ? [] : link,
    ),
  ).toEqual([]);
});

test.each(['ARCHITECTURE.md', 'ROADS.md', 'CONTRIBUTING.md', 'SETTINGS.md', 'README.md'])(
  'the files that %s names are there',
  (name) => {
    const files = globSync([
      '*.ts',
      '{packages,web,server,src,desktop-runtime,tests,scripts}/**/*.{ts,tsx,mjs,css}',
    ]);
    const named = textOf(name).matchAll(/`([\w./-]+\.(?:tsx?|mjs|css))`/g);
    expect(
      [...named].flatMap(([, file = '']) =>
        files.some((one) => one.endsWith(`/${file}`) || one === file) ? [] : file,
      ),
    ).toEqual([]);
  },
);
