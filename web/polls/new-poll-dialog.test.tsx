import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { NewPollDialog } from './new-poll-dialog.tsx';

const tea = { id: 'tea', kind: 'channel', title: 'tea' } as Conversation;

test('a poll that had arrived days ago is not taken for a new one, and the next press posts that', async () => {
  const keys: string[] = [];
  let at = '2026-03-02T10:00:00.000Z';
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    keys.push((JSON.parse(body as string) as { clientKey: string }).clientKey);
    return Response.json({ id: 'm1', conversationId: 'tea', parentId: null, deleted: false, at });
  });
  const onClose = vi.fn();
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MeProvider me={{ user: {} } as Me} refresh={async () => {}}>
        <MemoryRouter>
          <NewPollDialog conversation={tea} text="Lunch? Rice, Soup" onClose={onClose} />
        </MemoryRouter>
      </MeProvider>
    </QueryClientProvider>,
  );
  const send = () => fireEvent.click(screen.getByText('Send poll'));
  send();
  await screen.findByText(/^You posted this/);
  expect(onClose).not.toHaveBeenCalled();
  at = new Date().toISOString();
  send();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(new Set(keys).size).toBe(2);
  vi.unstubAllGlobals();
});
