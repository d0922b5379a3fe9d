/*
 * Covers when the mail server question is asked and what the dialog does with the answer. The
 * first test calls the deciding function alone. The second renders the dialog over a stubbed
 * `fetch` and follows three confirmations: one that fails, one that saves and one that has nothing
 * to save.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { mailboxAskingServerDelete } from './server-delete.ts';
import { ServerDeleteDialog } from './server-delete-dialog.tsx';

/**
 * The cast allows a mailbox with just the fields that are read here.
 */
const mailbox = { id: 'm', name: 'Service', housekeeping: { serverDelete: 'ask' } } as Mailbox;

// Puts the real `fetch` back, so the stub does not reach another test.
afterEach(() => vi.unstubAllGlobals());

test('only who manages mailboxes is asked, and only until somebody has answered', () => {
  const answered = { ...mailbox, id: 'n', housekeeping: { serverDelete: 'keep' } } as Mailbox;
  const asked = (id: string | undefined, manages: boolean) =>
    mailboxAskingServerDelete([mailbox, answered], id, manages);
  expect([asked('m', true), asked('m', false), asked('n', true), asked(undefined, true)]).toEqual([
    mailbox,
    null,
    null,
    null,
  ]);
});

test('the answer is saved before anything is deleted; “later” saves nothing', async () => {
  // The first request fails with a 500; those after it get the 204 set on the next line.
  const fetched = vi.fn().mockResolvedValueOnce(Response.json({}, { status: 500 }));
  fetched.mockImplementation(() => Promise.resolve(new Response(null, { status: 204 })));
  vi.stubGlobal('fetch', fetched);
  const onDone = vi.fn();
  render(
    <QueryClientProvider client={appQueryCache}>
      <ServerDeleteDialog mailbox={mailbox} onDone={onDone} />
    </QueryClientProvider>,
  );
  const confirm = () => fireEvent.click(screen.getByRole('button', { name: 'Delete ticket' }));
  confirm();
  await screen.findByRole('alert');
  // The alert is awaited first, so this looks at a save that has already failed and not at one
  // still running.
  expect(onDone).not.toHaveBeenCalled();
  confirm();
  await vi.waitFor(() => expect(onDone).toHaveBeenCalledExactlyOnceWith(true));
  // Call 0 was the failed request, so call 1 is the retry, with the dialog's preselected answer.
  const [, request] = fetched.mock.calls[1] as [string, { body: string }];
  expect(JSON.parse(request.body)).toEqual({
    housekeeping: { serverDelete: 'trash', serverDeleteDays: 15 },
  });
  // `onDone` is a mock that unmounts nothing, so the same dialog can be answered again.
  fireEvent.click(screen.getByRole('radio', { name: /Decide later/ }));
  confirm();
  await vi.waitFor(() => expect(onDone).toHaveBeenCalledTimes(2));
  // Still two requests after three confirmations: “later” called `onDone` without one.
  expect(fetched).toHaveBeenCalledTimes(2);
});
