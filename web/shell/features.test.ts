import { expect, test } from 'vitest';
import { pages, standalonePages } from './features.ts';

test('no two features have a page at the same address', () => {
  const paths = [...pages, ...standalonePages].map(({ path }) => path);
  expect(paths).toContain('inbox');
  expect(paths.filter((path, place) => paths.indexOf(path) !== place)).toEqual([]);
});
