/*
 * Tests how the poll dialog treats the server's answer to a post, with `fetch` stubbed and the
 * providers it needs around it. One test covers an answer about an older message, the other an
 * answer that arrives after its dialog is gone.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { NewPollDialog } from './new-poll-dialog.tsx';

const tea = { id: 'tea', kind: 'channel', title: 'tea' } as Conversation;

const open = (onClose: () => void) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MeProvider me={{ user: {} } as Me} refresh={async () => {}}>
        <MemoryRouter>
          <NewPollDialog conversation={tea} text="Lunch? Rice, Soup" onClose={onClose} />
        </MemoryRouter>
      </MeProvider>
    </QueryClientProvider>,
  );
/**
 * Nothing is typed beforehand: the text passed to the dialog is enough for a poll that can be
 * sent.
 */
const send = () => fireEvent.click(screen.getByText('Send poll'));

test('a poll that had arrived days ago is not taken for a new one, and the next press posts that', async () => {
  const keys: string[] = [];
  // The stub reads this at each call, so changing it later makes the second answer look fresh.
  let at = '2026-03-02T10:00:00.000Z';
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    keys.push((JSON.parse(body as string) as { clientKey: string }).clientKey);
    return Response.json({ id: 'm1', conversationId: 'tea', parentId: null, deleted: false, at });
  });
  const onClose = vi.fn();
  open(onClose);
  send();
  await screen.findByText(/^You posted this/);
  // An old time in the answer must leave the dialog open with a notice, not count as success.
  expect(onClose).not.toHaveBeenCalled();
  at = new Date().toISOString();
  send();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // The second press needs a `clientKey` of its own; sending the first one again would leave one
  // key in the set.
  expect(new Set(keys).size).toBe(2);
  vi.unstubAllGlobals();
});

test('the answer to a poll comes when its writer has left, and is back with another question', async () => {
  // Held open by hand, so the answer can be released after the first dialog has unmounted and the
  // second has been edited.
  const { promise, resolve } = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => promise);
  const first = open(() => {});
  send();
  first.unmount();
  const onClose = vi.fn();
  open(onClose);
  const question = screen.getByLabelText<HTMLInputElement>('Question');
  fireEvent.change(question, { target: { value: 'Dinner?' } });
  const at = new Date().toISOString();
  resolve(Response.json({ id: 'm2', conversationId: 'tea', parentId: null, deleted: false, at }));
  // Gives the late answer time to take effect inside `act`; checking right away could pass before
  // anything had happened.
  await act(() => new Promise((done) => setTimeout(done, 50)));
  expect(question.value).toBe('Dinner?');
  vi.unstubAllGlobals();
});
