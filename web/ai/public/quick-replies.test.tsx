/*
 * Renders the strip with the real hook and a stubbed fetch, and checks that its place stays while
 * the next message's answers load. The first answers must be on screen before the message changes,
 * because the hook remembers them to judge whether more are coming. The test then releases the
 * second answer by hand.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { useQuickReplies } from './quick-replies.ts';
import { QuickReplyStrip } from './quick-reply-strip.tsx';

const Strip = ({ message }: { message: string }) => (
  <QuickReplyStrip replies={useQuickReplies({ place: 'chat', message })} onText={() => {}} />
);

test('the place above the box is kept while the answers to the next message are on their way', async () => {
  // Holds the second answer back until the test resolves it, so the waiting state can be checked
  // without timers.
  const next = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (path: string) => {
    if (path.endsWith('/prefs')) return Response.json({ available: true, strip: true });
    const message = new URL(path, 'http://here').searchParams.get('message');
    if (message === 'second') await next.promise;
    const items = [{ kind: 'phrase', ref: 'p:1', text: `Yes to the ${message}` }];
    return Response.json({ id: message, items, offer: false, save: null });
  });
  const client = new QueryClient();
  const shown = (message: string) => (
    <QueryClientProvider client={client}>
      <MeProvider me={{ organization: { id: 'o1' } } as Me} refresh={async () => {}}>
        <Strip message={message} />
      </MeProvider>
    </QueryClientProvider>
  );
  const { container, rerender } = render(shown('first'));
  await screen.findByText('Yes to the first');
  // Same client and same tree, so the hook keeps its state and only the message differs.
  rerender(shown('second'));
  expect(screen.queryByText('Yes to the first')).toBeNull();
  // The old text is gone, yet one element remains: the empty strip that keeps the place.
  expect(container.childElementCount).toBe(1);
  next.resolve();
  await waitFor(() => expect(screen.getByText('Yes to the second')).toBeDefined());
  expect(container.childElementCount).toBe(1);
});
