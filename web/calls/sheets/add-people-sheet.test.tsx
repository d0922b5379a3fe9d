/*
 * Runs the sheet for adding people against a stubbed fetch, in a call with two places left. One
 * pass ticks too many, unticks one, searches, and then loses the request, so the steps build on
 * each other and their order matters.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { Call } from '#shared/records/calls.ts';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { AddPeopleSheet } from './add-people-sheet.tsx';

/**
 * The membership id equals the name, which keeps the expected request body readable. Gus is the
 * only guest.
 */
const person = (name: string) => ({ membershipId: name, name, guest: name === 'Gus' });
/**
 * These 48 take 48 of the 50 places, because the one who is still ringing counts like the 47 who
 * joined.
 */
const inCall = Array.from({ length: 48 }, (_, place) => `Somebody ${place}`);
/**
 * Of these 53 the sheet offers three: Ann, Ben and Cat. The 48 are in the call, Gus is a guest and
 * Me is the caller.
 */
const team = [...inCall, 'Ann Archer', 'Ben Brook', 'Cat Cole', 'Gus', 'Me'].map(person);
const call = {
  id: 'call',
  identity: 'Me',
  people: inCall.map((name, place) => ({ ...person(name), state: place === 0 ? 'ringing' : 'joined' })),
} as unknown as Call;

test('a call takes no more people than it holds, and a lost answer keeps who was chosen', async () => {
  const asked: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, { body }: RequestInit = {}) => {
    // This has to be asked first, since the path also ends with "/people" and would otherwise be
    // answered with the team.
    if (path.endsWith('/calls/call/people')) {
      asked.push(JSON.parse(body as string));
      throw new TypeError('no network');
    }
    return Response.json({ data: path.endsWith('/people') ? team : [] });
  });
  const onClose = vi.fn();
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MeProvider me={{ organization: { id: 'o1' } } as Me} refresh={async () => {}}>
        <AddPeopleSheet call={call} onClose={onClose} />
      </MeProvider>
    </QueryClientProvider>,
  );
  // Reads the list anew at each call, so it follows what the search leaves over.
  const names = () =>
    screen.queryAllByRole('checkbox', { hidden: true }).map((box) => box.closest('li')?.textContent);
  await waitFor(() => expect(names()).toHaveLength(3));
  const tick = (place: number) =>
    fireEvent.click(screen.getAllByRole('checkbox', { hidden: true })[place] as HTMLElement);
  const ring = (label: string) => screen.getByText<HTMLButtonElement>(label);

  // Three ticks against two free places bring the alert and disable the button.
  for (const place of [0, 1, 2]) tick(place);
  expect(screen.getByRole('alert', { hidden: true }).textContent).toBe('A call holds up to 50 people.');
  expect(ring('Ring 3').disabled).toBe(true);
  // Unticks Ben, which also takes the first alert away. The alert awaited further down can then
  // only come from the lost request.
  tick(1);
  fireEvent.change(screen.getByLabelText('Find a person'), { target: { value: ' CAT ' } });
  expect(names()).toHaveLength(1);
  fireEvent.click(ring('Ring 2'));
  await waitFor(() => expect(screen.queryByRole('alert', { hidden: true })).not.toBeNull());
  // Ann was hidden by the search when the button was pressed, yet she is still sent, in the order
  // of ticking.
  expect(asked).toEqual([{ membershipIds: ['Ann Archer', 'Cat Cole'] }]);
  expect([ring('Ring 2').disabled, onClose.mock.calls]).toEqual([false, []]);
});
