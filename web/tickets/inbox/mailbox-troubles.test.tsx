/*
 * Draws the notices over a stubbed `fetch` and checks who sees which mailbox and who gets the
 * link.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { MailboxTroubles } from './mailbox-troubles.tsx';

test('whoever sees a mailbox reads in the inbox why it cannot be read, and whoever can mend it gets there', async () => {
  const failing = { youSee: true, status: 'failing', lastError: 'auth_failed', older: null };
  // One mailbox should show and two should not, each for a different reason: Directors fails but
  // is not seen by this person, Sales is seen but works.
  const data = [
    { id: '1', name: 'Service', ...failing },
    { id: '2', name: 'Directors', ...failing, youSee: false },
    { id: '3', name: 'Sales', youSee: true, status: 'working', lastError: null, older: null },
  ];
  vi.stubGlobal('fetch', async () => Response.json({ data }));
  // Only the permissions are filled in, hence the cast. Both drawings share one cache, so the
  // second needs no new wait.
  const page = (permissions: string[]) => (
    <QueryClientProvider client={appQueryCache}>
      <MemoryRouter>
        <MeProvider me={{ membership: { permissions } } as unknown as Me} refresh={async () => {}}>
          <MailboxTroubles />
        </MeProvider>
      </MemoryRouter>
    </QueryClientProvider>
  );
  const { container, rerender } = render(page([]));
  // Nothing is drawn before the mailboxes arrive, so without this wait the checks for absent names
  // would pass on an empty page.
  await screen.findByText('Service');
  expect(container.textContent).toMatch(/^Service: The mail server refused/);
  expect(container.textContent).not.toMatch(/Directors|Sales/);
  expect(screen.queryByRole('link')).toBeNull();
  rerender(page(['varno.manage']));
  expect(screen.getByRole('link', { name: 'Mailboxes' }).getAttribute('href')).toBe('/app/mailboxes');
});
