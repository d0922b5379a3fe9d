/*
 * Checks how the organization rows behave around a switch: which press counts, what is shown
 * meanwhile, and what happens on failure. Switching and loading the person are mocked, and a small
 * mutable object plays the server's idea of the active organization, so a test can change it as
 * another window would.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { ApiError } from '#web/foundation/api.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { PhoneOrganizations } from './phone-organizations.tsx';

const { switchTo, refresh, server } = vi.hoisted(() => ({
  switchTo: vi.fn<(id: string) => Promise<void>>(),
  refresh: vi.fn<() => Promise<void>>(async () => {}),
  server: { active: 'bakery' },
}));
vi.mock('../root/switch-organization.ts', () => ({ useSwitchOrganization: () => switchTo }));
// Reads server.active at the time of the call, so changing it between two presses changes the
// answer.
vi.mock('../root/queries.ts', () => ({ loadMe: async () => ({ organization: { id: server.active } }) }));

const organizations = [
  { id: 'bakery', name: 'Bakery', role: 'owner' },
  { id: 'choir', name: 'Choir', role: 'staff' },
  { id: 'club', name: 'Club', role: 'staff' },
] as const;

function open(): void {
  const me = { user: { id: 'ann' }, organization: organizations[0], organizations } as unknown as Me;
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <ToastProvider>
          <MeProvider me={me} refresh={refresh}>
            <PhoneOrganizations />
          </MeProvider>
        </ToastProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  );
}
/**
 * Matches part of the name, because the button's accessible name also takes in the line under the
 * organization.
 */
const row = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name: new RegExp(name) });

// Clears the recorded calls but does not put server.active back; the last test leaves it at
// 'choir'.
afterEach(() => vi.clearAllMocks());

test('of two quick presses the first counts, and a failure is told', async () => {
  // Held open so that the rows can be looked at while the switch is still under way.
  const answer = Promise.withResolvers<void>();
  switchTo.mockReturnValue(answer.promise);
  open();
  fireEvent.click(row('Choir'));
  fireEvent.click(row('Club'));
  expect(switchTo.mock.calls).toEqual([['choir']]);
  expect(row('Choir').textContent).toContain('Switching…');
  expect(row('Bakery').disabled).toBe(true);

  // The rejection must both show its message and make the rows usable again.
  answer.reject(new ApiError(404, 'not_found', 'You are not in that organization.'));
  expect(await screen.findByText('You are not in that organization.')).toBeTruthy();
  expect(row('Bakery').disabled).toBe(false);
});

test('pressing the organization of this page takes it back from another window', async () => {
  open();
  fireEvent.click(row('Bakery'));
  await waitFor(() => expect(refresh).toHaveBeenCalledOnce());
  expect(switchTo).not.toHaveBeenCalled();

  // The rows are disabled until the first press has finished, and a press before that would be
  // dropped.
  await waitFor(() => expect(row('Bakery').disabled).toBe(false));
  server.active = 'choir';
  fireEvent.click(row('Bakery'));
  // The page still shows the bakery while the session is in the choir, so pressing the bakery must
  // really switch back.
  await waitFor(() => expect(switchTo).toHaveBeenCalledExactlyOnceWith('bakery'));
});
