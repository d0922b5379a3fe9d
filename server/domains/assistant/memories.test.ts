/*
 * Checks a person's memory through its routes, and the order of fittingFirst directly. Each test
 * that needs a person makes a new organization with its own Ann, so the tests share one server but
 * no memories. Older memories are inserted straight into the table, because adding through the
 * route would make them the person's own.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { OwnMemory } from '#shared/records/sibbo.ts';
import type { MemorySource } from '#shared/vocabulary/sibbo.ts';
import { fittingFirst } from './fitting-memories.ts';

const server = openTestServer();

function somebody() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const { membershipId } = ann;
  return {
    add: (text: string) => ann.ask<OwnMemory>('POST', '/sibbo/agent/memories', { text }),
    change: (id: string, text: string) =>
      ann.ask<OwnMemory>('PATCH', `/sibbo/agent/memories/${id}`, { text }),
    all: async () => (await ann.ask<{ data: OwnMemory[] }>('GET', '/sibbo/agent/memories')).body.data,
    /** The first is the oldest. */
    known: (sources: readonly MemorySource[]) =>
      write(() => {
        for (const [n, source] of sources.entries()) {
          // Each offset is negative and grows with n, so Fact 0 is the oldest and even the last
          // one is older than what a test adds afterwards.
          const [id, at] = [crypto.randomUUID(), fromNow((n - 1000) * 1000)];
          insert('sibboMemories', {
            id,
            organizationId,
            membershipId,
            kind: 'fact',
            text: `Fact ${n}`,
            source,
            at,
          });
        }
      }),
  };
}

test('what somebody adds is there once, is theirs, and can be put in other words', async () => {
  const { add, change, all, known } = somebody();
  known(['noticed']);
  expect((await add('  Likes tea ')).body).toMatchObject({ text: 'Likes tea', source: 'person' });
  await add('likes tea');
  // The noticed "Fact 0" is found whatever its case: it keeps its wording and its time, and just
  // its source changes, so it stays below the newer "Likes tea".
  await add('fact 0');
  expect(await all()).toMatchObject([
    { text: 'Likes tea', source: 'person' },
    { text: 'Fact 0', source: 'person' },
  ]);
  const [{ id } = { id: '' }] = await all();
  await change(id, 'Likes coffee');
  expect(await all()).toMatchObject([{ id, text: 'Likes coffee' }, {}]);
  const refused = await change(id, 'Write to (ann@mail.example)');
  expect(refused).toMatchObject({
    status: 422,
    body: { error: { message: 'Leave email addresses out. Sibbo does not keep them in its memory.' } },
  });
});

test('in a full memory only what Sibbo noticed by itself makes room', async () => {
  const { add, all, known } = somebody();
  // The memory is exactly full and Fact 3 alone may go. The first addition takes its place; the
  // second finds nothing noticed any more and is refused.
  known(Array.from({ length: 100 }, (_, n) => (n === 3 ? 'noticed' : 'remembered')));
  await add('A new one');
  const texts = (await all()).map(({ text }) => text);
  expect(texts).toHaveLength(100);
  expect(texts).not.toContain('Fact 3');
  expect(await add('Another')).toMatchObject({ status: 409, body: { error: { code: 'memory_full' } } });
  expect(await all()).toHaveLength(100);
});

test('what shares telling words with the question comes first, then the newest', () => {
  // With 15 memories a word is telling if at most 3 of them share it with the question. "I", "do"
  // and "the" stand in 12 or more, so the last question below has no telling word and the order
  // stays as it was.
  const memories = [
    ...Array.from({ length: 12 }, (_, n) => ({ text: `I do the job number ${n}` })),
    { text: 'I send the invoices on Fridays' },
    { text: 'Ich heiße Jörg' },
    { text: '毎週金曜日に請求書を送ります' },
  ];
  const first = (question: string) => fittingFirst(memories, question)[0]?.text;
  expect(first('When do I write the next invoice?')).toBe('I send the invoices on Fridays');
  expect(first('Wie hieß JÖRG?')).toBe('Ich heiße Jörg');
  expect(first('請求書はいつですか')).toBe('毎週金曜日に請求書を送ります');
  expect(first('What do I do the whole day?')).toBe('I do the job number 0');
});
