/*
 * Runs `newsTeller` against a stubbed `fetch` and records the ids it posts to the CRM's page.
 * Tests change `items` between looks to play the server's next answer; null stands for a failed
 * one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { newsTeller } from './tell-host.ts';

/**
 * Hoisted because `vi.mock` moves above the imports, and its factory needs this mock by then.
 */
const toHost = vi.hoisted(() => vi.fn<(message: { id: string }) => void>());
vi.mock('#web/foundation/host/crm-embed.ts', () => ({ postToCrmHost: toHost }));

let items: Partial<NotificationItem>[] | null;
const answer = () => (items ? Response.json({ data: items }) : new Response(null, { status: 500 }));
beforeEach(() => {
  toHost.mockReset();
  vi.stubGlobal('fetch', async () => answer());
});

/**
 * The id is also the minute, so a higher id is a later notification.
 */
const item = (id: string, more: Partial<NotificationItem> = {}): Partial<NotificationItem> => ({
  id,
  kind: 'mention',
  read: false,
  at: `2027-01-01T10:0${id}:00Z`,
  conversation: null,
  ticket: null,
  ...more,
});
const told = () => toHost.mock.calls.map(([{ id }]) => id);

test('the CRM hears of each new notification once, the oldest first', async () => {
  items = [item('1')];
  const look = newsTeller();
  await look();
  items = [item('4'), item('3', { kind: 'reminder' }), item('2'), item('5', { read: true }), item('1')];
  await Promise.all([look(), look()]);
  // 1 was known, 3 is of a kind that isn't told and 5 is read. The second look waits for the first
  // and finds nothing new.
  expect(told()).toEqual(['2', '4']);
});

test('what was there before the first answer is no news', async () => {
  items = null;
  const look = newsTeller();
  await look();
  items = [item('1')];
  await look();
  expect(told()).toEqual([]);
  items = [item('2'), item('1')];
  await look();
  expect(told()).toEqual(['2']);
});
