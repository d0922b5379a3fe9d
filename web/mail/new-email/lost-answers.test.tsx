import { render, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { NewEmailResult } from '#shared/records/emails.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useLookForAnswers } from './lost-answers.ts';
import { newForm, writtenForms } from './unsent-email.ts';

afterEach(() => vi.unstubAllGlobals());

function Frame() {
  useLookForAnswers('ann');
  return null;
}

test('the next page knows which e-mails went, and keeps all that did not go so', async () => {
  const answers: Record<string, NewEmailResult> = {
    went: { ticket: { id: 't' } },
    changed: { ticket: { id: 't' } },
  };
  vi.stubGlobal('fetch', async (path: string) => Response.json(answers[path.split('=').at(-1) ?? ''] ?? {}));
  for (const clientKey of ['went', 'changed', 'lost', null]) {
    const changedAt = clientKey === 'changed' ? '2027-01-02' : '2027-01-01';
    newForm('ann', { text: `${clientKey}`, clientKey, triedAt: '2027-01-01', changedAt });
  }
  render(
    <ToastProvider>
      <Frame />
    </ToastProvider>,
  );
  await waitFor(() => expect(writtenForms('ann')).toHaveLength(3));
  expect(
    writtenForms('ann')
      .map(({ store }) => store.get().text)
      .toSorted(),
  ).toEqual(['changed', 'lost', 'null']);
});
