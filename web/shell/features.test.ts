/*
 * Checks the collected pages and settings for paths that occur twice.
 */
import { expect, test } from 'vitest';
import { pages, standalonePages } from './features.ts';
import { memberSettings, personalSettings } from './settings-pages.ts';

/**
 * Keeps each path that already stood earlier in the list: of a, b, a the second a remains.
 */
const twice = (places: readonly { path: string }[]) =>
  places.map(({ path }) => path).filter((path, place, paths) => paths.indexOf(path) !== place);

test('no two features have a page at the same address, and none stands in the settings twice', () => {
  // Without a known page, an empty collection would pass the checks below.
  expect(pages.map(({ path }) => path)).toContain('inbox');
  expect(twice([...pages, ...standalonePages])).toEqual([]);
  expect(twice([...memberSettings, ...personalSettings])).toEqual([]);
});
