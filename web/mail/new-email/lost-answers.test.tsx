/*
 * Plays three ways in which the answer to a sent e-mail can get lost, with `fetch` replaced by a
 * stub. Forms from `newForm` go either through `useLookForAnswers`, as after a reload, or through
 * `useSendEmail` with a POST that fails. What then stands in the form's store tells the outcome: a
 * form taken for sent is emptied, the others keep their text. The tests write as ann, ben and eve,
 * so none finds the forms of another.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { NewEmailResult } from '#shared/records/emails.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useLookForAnswers } from './lost-answers.ts';
import { PasswordProtection } from './password-protection.tsx';
import { changeEmail, newForm, writtenForms } from './unsent-email.ts';
import { useSendEmail } from './use-send-email.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * The hook shows toasts, so it has to run in a component below `ToastProvider`.
 */
function Frame() {
  useLookForAnswers('ann');
  return null;
}

test('the next page knows which e-mails went, and keeps all that did not go so', async () => {
  // Keyed by `clientKey`. A key that is not here gets `{}`, with neither ticket nor hold, which
  // counts as not known to have gone.
  const answers: Record<string, NewEmailResult> = {
    went: { ticket: { id: 't' } },
    changed: { ticket: { id: 't' } },
  };
  vi.stubGlobal('fetch', async (path: string) => Response.json(answers[path.split('=').at(-1) ?? ''] ?? {}));
  for (const clientKey of ['went', 'changed', 'lost', null]) {
    // Two different times mean it was typed in after the try, so its ticket must not remove it.
    const changedAt = clientKey === 'changed' ? '2027-01-02' : '2027-01-01';
    newForm('ann', { text: `${clientKey}`, clientKey, triedAt: '2027-01-01', changedAt });
  }
  render(
    <ToastProvider>
      <Frame />
    </ToastProvider>,
  );
  // The hook does not wait for its lookups, so the test has to. Of four forms only `went` is
  // dropped.
  await waitFor(() => expect(writtenForms('ann')).toHaveLength(3));
  expect(
    writtenForms('ann')
      .map(({ store }) => store.get().text)
      .toSorted(),
  ).toEqual(['changed', 'lost', 'null']);
});

const page = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={new QueryClient()}>
    <MemoryRouter>
      <ToastProvider>{children}</ToastProvider>
    </MemoryRouter>
  </QueryClientProvider>
);

test('changed words that never arrived are not taken for sent because the first ones were', async () => {
  // The first lookup finds nothing and later ones find a ticket, as when the first words arrive
  // late.
  let reads = 0;
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) => {
    if (method === 'POST') throw new Error('offline');
    reads += 1;
    return Response.json(reads > 1 ? { ticket: { id: 't' } } : {});
  });
  const form = newForm('ben', { text: 'At nine.', changedAt: '2027-01-01' });
  const { result } = renderHook(() => useSendEmail(form, { ready: [] as unknown } as Uploads), {
    wrapper: page,
  });
  const send = () =>
    act(() =>
      result.current.mutateAsync({ mailboxId: 'm', to: ['h@mail.example'], cc: [], bcc: [] }).catch(() => {}),
    );
  await send();
  changeEmail(form.store, { text: 'At ten.' });
  await send();
  await send();
  // One turn of the timer lets answers still under way do their work before the text is compared.
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  expect(form.store.get().text).toBe('At ten.');
});

test('an e-mail whose password was changed since is not taken for sent: the one that went with it would hold', async () => {
  // Holds the answer back until the password has changed. Answered earlier, the form would still
  // match what was tried.
  const { promise: isChanged, resolve } = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) => {
    if (method === 'POST') throw new Error('offline');
    await isChanged;
    return Response.json({ ticket: { id: 't' } });
  });
  const form = newForm('eve', { text: 'At nine.', lockedDays: 7, changedAt: '2027-01-01' });
  const { result } = renderHook(() => useSendEmail(form, { ready: [] as unknown } as Uploads), {
    wrapper: page,
  });
  const email = { mailboxId: 'm', to: ['h@mail.example'], cc: [], bcc: [] };
  await act(() => result.current.mutateAsync(email).catch(() => {}));
  render(<PasswordProtection form={form} days={7} onChange={() => {}} />);
  // Typing here moves `changedAt` away from `triedAt`, though no word of the message changes.
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'blue kettle' } });
  resolve();
  await act(() => new Promise((later) => setTimeout(later)));
  expect(form.store.get().text).toBe('At nine.');
});
