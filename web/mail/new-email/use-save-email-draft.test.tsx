/*
 * Checks that the answer to a draft save leaves the form alone once another draft has taken its
 * place. The PUT is held open by a promise, the store moves from the first draft to the second,
 * and only then does the answer arrive.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { newForm } from './unsent-email.ts';
import { useSaveEmailDraft } from './use-save-email-draft.ts';

afterEach(() => vi.unstubAllGlobals());

const queryClient = new QueryClient();
const page = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>
    <ToastProvider>{children}</ToastProvider>
  </QueryClientProvider>
);

// With 200 the hook would note the saved id and time, with 409 it would clear the draft. Both ways
// must spare the second draft.
test.each([200, 409])(
  'a late answer (%i) changes nothing of the draft that one goes on with by then',
  async (status) => {
    const { promise, resolve } = Promise.withResolvers<Response>();
    // Only the save waits; other requests get an empty list at once.
    vi.stubGlobal('fetch', (_: string, { method }: RequestInit) =>
      method === 'PUT' ? promise : Response.json({ data: [] }),
    );
    const first = { id: 'first', seen: '2027-01-01' };
    const { store } = newForm('ann', { text: 'One', draft: first });
    const { result } = renderHook(() => useSaveEmailDraft(store), { wrapper: page });
    // mutate returns without waiting for the answer, so the save is still pending when the store
    // changes below.
    await act(async () => result.current.mutate({ mailboxId: 'm', to: [], cc: [], bcc: [] }));
    const second = { id: 'second', seen: '2027-01-02' };
    store.set((email) => ({ ...email, text: 'Two', draft: second }));
    await act(async () =>
      resolve(Response.json({ ...first, updatedAt: '2027-01-03', error: {} }, { status })),
    );
    await waitFor(() => expect(result.current.isPending).toBe(false));
    expect(store.get().draft).toEqual(second);
  },
);
