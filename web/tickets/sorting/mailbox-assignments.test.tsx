/*
 * Checks that a mailbox's choice shows at once and falls back when the server refuses it. The real
 * component runs with the app's query cache; only fetch is replaced.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Mailbox, MailboxAssignment } from '#shared/records/mailboxes.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { MailboxAssignments } from './mailbox-assignments.tsx';

afterEach(() => {
  act(wipeDevice);
  vi.unstubAllGlobals();
});

test('a choice that could not be saved goes back to the one that holds', async () => {
  // What the server holds, and so what the select must return to.
  const assignment: MailboxAssignment = { mode: 'vavado', people: [], person: null };
  const mailboxes = [
    { id: 'hello', name: 'Hello', access: 'everyone', older: null, assignment } as unknown as Mailbox,
  ];
  // Each PUT fails and other requests get the same list, so the stored choice stays "vavado"
  // throughout.
  vi.stubGlobal('fetch', async (_: string, { method }: { method: string }) =>
    method === 'PUT' ? new Response('', { status: 502 }) : Response.json({ data: mailboxes }),
  );
  render(
    <QueryClientProvider client={appQueryCache}>
      <ToastProvider>
        <MailboxAssignments people={[]} />
      </ToastProvider>
    </QueryClientProvider>,
  );
  const select = await screen.findByRole<HTMLSelectElement>('combobox', { name: 'New tickets go to' });
  // "none" needs no people, so it is sent without a further step.
  fireEvent.change(select, { target: { value: 'none' } });
  expect(select.value).toBe('none');
  // Waits for the failure to arrive; checking earlier would still find the pending choice.
  await screen.findByRole('alert');
  expect(select.value).toBe('vavado');
});
