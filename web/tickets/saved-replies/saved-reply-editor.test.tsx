/*
 * Checks how the open editor takes changes that colleagues make to the same reply. `edit` puts one
 * team reply into the query cache and renders the editor for it; `know` then replaces the cached
 * list, as news from the server would. Fields that nobody has touched follow the news, and typed
 * words stay.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { SavedReply } from '#shared/records/tickets.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { savedRepliesQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { SavedReplyEditor } from './saved-reply-editor.tsx';

afterEach(() => {
  act(wipeDevice);
  vi.unstubAllGlobals();
});

const reply = { id: 'r', name: 'Thanks', text: 'Thank you.' };
/**
 * Writes straight into the cache without a request; `act` lets React take the change in before the
 * test goes on.
 */
const know = (replies: SavedReply[]) =>
  act(() => void appQueryCache.setQueryData(savedRepliesQuery.queryKey, replies));

function edit(): void {
  // Comes before rendering, so the editor finds its reply in the list from the start.
  know([reply]);
  // The provider gets the very cache that `know` writes to; with another client the editor would
  // miss the changes.
  render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={{ membership: { id: 'ann' } } as Me} refresh={async () => {}}>
        <ToastProvider>
          <SavedReplyEditor kind="team" reply={reply} onClose={() => {}} />
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
}

test('who changes the text of a reply leaves it the name that a colleague gives it meanwhile', async () => {
  edit();
  fireEvent.change(screen.getByLabelText('Text'), { target: { value: 'Thank you, Helen.' } });
  know([{ ...reply, name: 'Many thanks' }]);
  await waitFor(() => expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('Many thanks'));
});

test('who changes a reply of the team sees what a colleague made of it, and keeps their words when it is gone', async () => {
  const saved: string[] = [];
  // Answers each request with an empty list and notes all but the GETs, so reading again does not
  // show up in `saved`.
  vi.stubGlobal('fetch', async (path: string, { method }: { method: string }) => {
    if (method !== 'GET') saved.push(`${method} ${path}`);
    return Response.json({ data: [] });
  });
  edit();
  const box = screen.getByLabelText<HTMLTextAreaElement>('Text');
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Many thanks' } });
  know([{ ...reply, text: 'Thank you!' }]);
  // Only the name has been typed in so far, so the text still follows the colleague.
  await waitFor(() => expect(box.value).toBe('Thank you!'));
  fireEvent.change(box, { target: { value: 'Thank you, Helen.' } });
  // Typing on from the colleague's newest text is no conflict.
  expect(screen.queryByText(/changed meanwhile/)).toBeNull();
  // Now both have moved on from “Thank you!”, so the colleague's version is shown beside the typed
  // one.
  know([{ ...reply, text: 'Many thanks.' }]);
  await waitFor(() => expect(screen.getByText('Many thanks.')).toBeTruthy());
  know([]);
  await waitFor(() => expect(screen.queryByText('Many thanks.')).toBeNull());
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  // With the reply gone from the list, saving adds a new one by POST instead of a PUT to
  // `/saved-replies/r`.
  await waitFor(() => expect(saved).toEqual(['POST /api/v1/saved-replies']));
});
