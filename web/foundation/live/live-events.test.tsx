/*
 * Hands events straight to takeLiveEvent, without a stream, and checks what reaches the listeners,
 * the list of online people and the typing registry. All three live in modules or in the shared
 * query cache, so what one event leaves behind is there for the next one.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { appQueryCache } from '../query-cache.ts';
import { onLiveEvent, takeLiveEvent } from './live-events.ts';
import { useOnlinePeople } from './presence.ts';
import { typingRegistry } from './typing.ts';

test('every listener hears an event before its queries are read again, though one may fail', () => {
  const order: string[] = [];
  // takeLiveEvent passes a listener's error to reportError. Writing it into the same list shows
  // that the second listener still came after the failure.
  vi.stubGlobal('reportError', (error: Error) => order.push(error.message));
  const stops = [
    onLiveEvent(() => {
      throw new Error('failed');
    }),
    onLiveEvent(({ type }) => order.push(type)),
  ];
  const hear = (event: LiveEvent) => takeLiveEvent(event, () => order.push('refresh'));
  hear({ type: 'codes' });
  for (const stop of stops) stop();
  hear({ type: 'sidebar' });
  expect(order).toEqual(['failed', 'codes', 'refresh', 'refresh']);
  vi.unstubAllGlobals();
});

test('someone who comes online before the list was read does not stand for the whole list', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ online: ['ann', 'ben'] }));
  const hear = (membershipId: string, online: boolean) =>
    takeLiveEvent({ type: 'presence', membershipId, online }, () => {});
  // Nothing was read yet, so markOnline stores ['ben'] with an age of 0. That makes the entry
  // stale, and the hook still asks for the whole list.
  hear('ben', true);
  const { result } = renderHook(useOnlinePeople, {
    wrapper: ({ children }) => <QueryClientProvider client={appQueryCache}>{children}</QueryClientProvider>,
  });
  expect([...result.current]).toEqual(['ben']);
  await waitFor(() => expect([...result.current]).toEqual(['ann', 'ben']));
  // From here the cached list itself changes: ['ann', 'ben'] loses ann and gains eve at its end,
  // without another read.
  hear('ann', false);
  hear('eve', true);
  await waitFor(() => expect([...result.current]).toEqual(['ben', 'eve']));
  vi.unstubAllGlobals();
});

test('a new message ends “is typing…”, a reaction to an old one does not', () => {
  const hear = (event: LiveEvent) => takeLiveEvent(event, () => {});
  const message = { type: 'message', conversationId: 'tea', messageId: 'm1' } as const;
  hear({ type: 'typing', conversationId: 'tea', membershipId: 'ben' });
  // `onlyChanged` marks a change to an existing message, so ben still counts as typing.
  hear({ ...message, onlyChanged: true });
  expect(typingRegistry.who('tea')).toEqual(['ben']);
  hear(message);
  expect(typingRegistry.who('tea')).toEqual([]);
});
