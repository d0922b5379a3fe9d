/*
 * Checks the wording of open and expired invitations, and where the keyboard focus goes when the
 * row or the section that holds it disappears.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { catchLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { WaitingInvitations } from './waiting-invitations.tsx';

const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString();
/**
 * An invitation runs for 14 days here: with days = 3 it was made 11 days ago, and with days = -3
 * it was made 17 days ago and has expired.
 */
const invited = (email: string, days: number) => {
  const times = { createdAt: inDays(days - 14), expiresAt: inDays(days) };
  return { id: email, email, role: 'staff' as const, ...times };
};

/**
 * Of the two plain sections only the first has a tabIndex and can take the focus. The second
 * stands nearer to the list, so the focus must pass over it.
 */
const pageWith = (...invitations: ReturnType<typeof invited>[]) => (
  <QueryClientProvider client={appQueryCache}>
    <ToastProvider>
      <section tabIndex={-1} aria-label="Members" />
      <section aria-label="Cannot have it" />
      <WaitingInvitations invitations={invitations} />
    </ToastProvider>
  </QueryClientProvider>
);

test('an invitation says that it ran out, and the last one that goes leaves the focus on the page', async () => {
  catchLostFocus();
  const page = render(pageWith(invited('amy@mail.example', 3), invited('bo@mail.example', -3)));
  const [amy, bo] = screen.getAllByRole('listitem').map(({ textContent }) => textContent);
  expect(amy).toContain('link expires in 3 days');
  expect(bo).toContain('Invitation expired · 3 days ago');

  // Amy's button has the focus when her row goes, but Bo's row keeps the section there to receive
  // it.
  screen.getAllByRole('button', { name: 'Cancel invitation' })[0]?.focus();
  page.rerender(pageWith(invited('bo@mail.example', -3)));
  await expect
    .poll(() => document.activeElement)
    .toBe(screen.getByRole('region', { name: 'Invitations waiting' }));
  screen.getByRole('button', { name: 'Cancel invitation' }).focus();
  // Without invitations the section itself is gone, so the focus has to go further back. The
  // polling allows for it moving after the render.
  page.rerender(pageWith());
  await expect.poll(() => document.activeElement).toBe(screen.getByRole('region', { name: 'Members' }));
});
