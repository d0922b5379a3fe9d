/*
 * Plays through an answer that never arrives: a pick is applied offline, taken back and applied
 * again, and must be done exactly once. The stubbed `fetch` remembers its answers by `clientKey`,
 * so the result depends on which keys are sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReviewItem } from '#shared/records/qimo-reviews.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { applyPicks, type PickKeys, putPicksBack } from './apply-picks.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('what got lost and was taken back is done anew when somebody applies it again', async () => {
  // As the server keeps them: the same key is answered the same, and what was settled is not done any more.
  const answers = new Map<string, unknown>();
  const done: string[] = [];
  let isOffline = true;
  vi.stubGlobal('fetch', async (_: string, { body = '' }: { body?: string }) => {
    const { clientKey = '', action, settle } = JSON.parse(body) as TicketBulkRequest;
    // Thrown before anything is kept, so an offline attempt leaves no answer behind.
    if (isOffline) throw new TypeError('offline');
    const skipped = settle ? [{ id: 't', number: 1, reason: 'This was not done.' }] : [];
    if (!answers.has(clientKey)) {
      if (!settle) done.push(action);
      answers.set(clientKey, { changed: 1 - skipped.length, skipped, at: '2026-05-04T10:00:00.000Z' });
    }
    return Response.json(answers.get(clientKey));
  });
  const item = {
    ticket: { id: 't', status: 'needs_reply' },
    version: '2026-05-04T09:00:00.000Z',
  } as ReviewItem;
  const keys: PickKeys = new Map();
  const apply = () => applyPicks('thanks', [{ item, person: null }], keys);
  const lost = apply();
  // Time has to move before the result is awaited, as nothing else moves it under fake timers.
  await vi.advanceTimersByTimeAsync(10_000);
  const { undo, error } = await lost;
  expect(error).toBeTruthy();
  isOffline = false;
  if (!undo) throw new Error('Nobody knows whether it was done, so it can be taken back.');
  // This empties `keys`, so the next apply makes new ones. Under a key that was settled, the
  // answer would be 0 changed and one skipped.
  await putPicksBack(undo, keys);
  expect(await apply()).toMatchObject({ changed: 1, skipped: [] });
  expect(done).toEqual(['done']);
});
