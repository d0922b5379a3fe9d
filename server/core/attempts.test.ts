/*
 * Sends the same record more than once, as a client does when an answer got lost, and checks how
 * many records come of it. A `clientKey` marks one attempt, and `insteadOf` names the keys of
 * earlier attempts that the new one replaces. The tests share one server and what earlier ones
 * left on it, so they compare with the state before, look for a name of their own or read a table
 * that no other case fills.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { all, sql } from './database.ts';
import { openTestServer } from './testing.ts';

const server = openTestServer();
const nora = server.join(server.organization(), 'Nora', 'owner');

const condition = { field: 'subject_or_body', op: 'has_any_word', value: 'tax' };

// Each row has the path, the fields sent besides the name, and the name that has to remain. With
// `New words` a second key replaces the first attempt; with `Old words` the same request is merely
// repeated.
test.each([
  ['/saved-replies', { text: 'Thank you.' }, 'New words'],
  ['/rules', { conditions: [condition], actions: { status: 'done' } }, 'New words'],
  ['/approval-types', { fields: [] }, 'New words'],
  // Whoever sees the list beside the form knows that the first one is there: other words are another one.
  ['/categories', {}, 'Old words'],
  ['/apps', {}, 'Old words'],
  ['/api-keys', { access: 'read' }, 'Old words'],
])('what comes again at %s is there once', async (path, made, name) => {
  const names = async () =>
    (await nora.ask<{ data: { name: string }[] }>('GET', path)).body.data.map((record) => record.name);
  const before = await names();
  const [first, second] = [randomUUID(), randomUUID()];
  const send = (clientKey: string, words: string, insteadOf: string[] = []) =>
    nora.ask('POST', path, { ...made, name: words, clientKey, insteadOf });
  await send(first, 'Old words');
  expect((await send(first, 'Old words')).status).toBeLessThan(300);
  // Two rounds, one for each letter, so that the replacing attempt is itself repeated.
  if (name === 'New words') for (const _ of 'ab') await send(second, name, [first]);
  expect((await names()).filter((one) => !before.includes(one))).toEqual([name]);
  // The names above show what was added; the length also shows that nothing from before has gone.
  expect(await names()).toHaveLength(before.length + 1);
});

const report = { screen: '/app', withScreenshot: false, app: { platform: 'web', version: '', device: '' } };

// The queries read whole tables, not one organization's rows. Joining `organizationDetails` leaves
// out organizations without such a row, so those that the test server sets up itself do not count.
test.each([
  ['/boards', 'title', { format: 'kanban' }, sql`select title as words from boards`],
  ['/bug-reports', 'text', report, sql`select text as words from bugReports`],
  [
    '/organizations',
    'name',
    { timezone: 'UTC' },
    sql`select name as words from organizations join organizationDetails using (id)`,
  ],
])(
  'after a lost answer, a second try at %s makes one record, also in other words',
  async (path, field, more, made) => {
    const olga = server.join(server.organization(), 'Olga');
    const words = () => all<{ words: string }>(made).map((record) => record.words);
    const send = (clientKey: string, said: string, insteadOf: string[] = []) =>
      olga.ask('POST', path, { ...more, [field]: said, clientKey, insteadOf });
    const [first, second, other] = [randomUUID(), randomUUID(), randomUUID()];
    for (const _ of 'ab') expect((await send(first, 'First words')).status).toBe(200);
    expect(words()).toEqual(['First words']);
    for (const _ of 'ab') expect((await send(second, 'New words', [first])).status).toBe(200);
    expect(words()).toEqual(['New words']);
    // Without `insteadOf`, a new key stands for a record of its own.
    await send(other, 'Something else');
    expect(words()).toEqual(['New words', 'Something else']);
  },
);

test('what was taken away after a lost answer is there when it comes again', async () => {
  type Answer = { data: { id?: string; name: string }[] };
  const listed = async () =>
    (await nora.ask<Answer>('GET', '/approval-types')).body.data.find(({ name }) => name === 'Travel');
  const type = { name: 'Travel', fields: [], clientKey: randomUUID() };
  await nora.ask('POST', '/approval-types', type);
  await nora.ask('DELETE', `/approval-types/${(await listed())?.id}`);
  expect(await listed()).toBeUndefined();
  // Key and words are those of the first request. Remembering that the key was used is not enough
  // here: the record is gone and has to be made again.
  await nora.ask('POST', '/approval-types', type);
  expect(await listed()).toBeDefined();
});

test('a key of one’s own list does not reach a reply of the team', async () => {
  const clientKey = randomUUID();
  const add = (list: string, text: string) => nora.ask('POST', list, { name: 'Hours', text, clientKey });
  await add('/saved-replies', 'From nine to five.');
  await add('/my-replies', 'Whenever I like.');
  const { data } = (await nora.ask<{ data: { text: string }[] }>('GET', '/saved-replies')).body;
  expect(data.map(({ text }) => text)).toContain('From nine to five.');
});
