/*
 * Opens a data folder per case, with the demo switched off or with a server that others reach, and
 * expects no organizations in either.
 */
import { afterAll, expect, test } from 'vitest';
import { all, closeDatabase, sql } from './core/database.ts';
import { settings } from './core/settings.ts';
import { openData } from './open-data.ts';

const asSet = { ...settings };
afterAll(() => {
  closeDatabase();
  Object.assign(settings, asSet);
});

test.each([
  ['nobody asks for them', { demo: false }],
  ['others reach the server', { demo: true, url: 'https://varno.example' }],
])('nobody works here yet where %s', async (where, given) => {
  // Goes back to the saved settings first, so no case inherits another's url.
  Object.assign(settings, asSet, given, { data: `${process.env.VARNO_UNIT_DATA ?? '.cache'}/${where}` });
  await openData();
  expect(all(sql`select name from organizations`)).toEqual([]);
});
