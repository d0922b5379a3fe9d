import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { openTestServer } from './testing.ts';

const server = openTestServer();
const nora = server.join(server.organization(), 'Nora', 'owner');

const condition = { field: 'subject_or_body', op: 'has_any_word', value: 'tax' };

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
  if (name === 'New words') for (const _ of 'ab') await send(second, name, [first]);
  expect((await names()).filter((one) => !before.includes(one))).toEqual([name]);
  expect(await names()).toHaveLength(before.length + 1);
});
