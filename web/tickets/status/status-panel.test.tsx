/*
 * Renders the status panel for a spam ticket with a stubbed `fetch` and checks how its spam button
 * treats the click count that browsers report in `detail`. Requests other than GET are collected,
 * so the number of saves can be compared with the number of clicks.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { TicketStatusPanel } from './status-panel.tsx';

// Puts the real `fetch` back, so the stub does not leak into other tests.
afterEach(() => vi.unstubAllGlobals());

/**
 * Just the fields this test needs; the cast covers the rest.
 */
const spam = { id: 't', status: 'spam', can: { discuss: true } } as unknown as Ticket;

test('the second press of a double click on Mark as spam does not take it back', async () => {
  const changes: string[] = [];
  vi.stubGlobal('fetch', async (path: string, { method }: RequestInit) => {
    // Reads made by the selects are let through uncounted.
    if (method !== 'GET') changes.push(path);
    return Response.json({ data: [] });
  });
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={{ membership: { id: 'ann' } } as Me} refresh={async () => {}}>
        <TicketStatusPanel ticket={spam} />
      </MeProvider>
    </QueryClientProvider>,
  );
  const button = screen.getByRole('button', { name: 'Not spam' });
  // The second press of a double click carries 2 and must be ignored.
  fireEvent.click(button, { detail: 2 });
  // An ordinary press carries 1 and must be saved.
  fireEvent.click(button, { detail: 1 });
  // The request goes out asynchronously, hence the wait.
  await waitFor(() => expect(changes).toHaveLength(1));
});
