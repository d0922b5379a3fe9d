/*
 * Checks on two panels that a click which belongs to a double click does not undo what its first
 * press did. Each case draws the panel in the state after that first press, where the button that
 * takes it back is on the screen, and counts the requests that would change something.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { LaterPanel } from '../panels/later-panel.tsx';
import { TicketStatusPanel } from '../status/status-panel.tsx';

afterEach(() => vi.unstubAllGlobals());

/**
 * Only some fields of a ticket are given, hence the cast through unknown where the panel is drawn.
 */
const snoozed = { id: 't', status: 'needs_reply', snoozedUntil: '2027-01-04T09:00:00Z', reminders: [] };
const spam = { id: 't', status: 'spam', can: { discuss: true } };

test.each([
  ['Snooze', 'Back now', LaterPanel, snoozed],
  ['Mark as spam', 'Not spam', TicketStatusPanel, spam],
])('the second press of a double click on %s does not take it back', async (_, back, Panel, ticket) => {
  const changes: string[] = [];
  // Reading is answered with an empty list and not counted; any other method leaves its path in
  // changes.
  vi.stubGlobal('fetch', async (path: string, { method }: RequestInit) => {
    if (method !== 'GET') changes.push(path);
    return Response.json({ data: [] });
  });
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={{ membership: { id: 'ann' } } as Me} refresh={async () => {}}>
        <Panel ticket={ticket as unknown as Ticket} />
      </MeProvider>
    </QueryClientProvider>,
  );
  const button = screen.getByRole('button', { name: back });
  // Browsers put the number of presses in a row into detail: 2 is the second of a double click and
  // must be ignored, 1 is a press of its own and must send the one change.
  fireEvent.click(button, { detail: 2 });
  fireEvent.click(button, { detail: 1 });
  await waitFor(() => expect(changes).toHaveLength(1));
});
