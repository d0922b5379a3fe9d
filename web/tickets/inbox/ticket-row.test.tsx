/*
 * Guards the memo of the ticket row: among a hundred rows, picking one may draw that one alone.
 * The tags inside the row are replaced by a stub that notes the ticket's number at each draw, so
 * its calls tell which rows were drawn. A small list wires the rows to the real picking hook.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { usePickedTickets } from '../picking/use-picked-tickets.ts';
import { TicketRow } from './ticket-row.tsx';

/**
 * `vi.mock` is lifted above the imports, so what its factory uses has to be made just as early.
 */
const drawn = vi.hoisted(() => vi.fn());
vi.mock('./ticket-tags.tsx', () => ({
  TicketTags: ({ ticket }: { ticket: TicketListItem }) => {
    drawn(ticket.number);
    return null;
  },
}));

const tickets = Array.from({ length: 100 }, (_, place) => ({
  id: `t${place}`,
  number: place,
  subject: `Ticket ${place}`,
  preview: '',
  customer: null,
  client: null,
  assignee: null,
  lastMessageAt: '2027-01-01T10:00:00.000Z',
})) as unknown as TicketListItem[];
const me = { membership: { id: 'ann', permissions: [] } } as unknown as Me;
const refresh = async () => {};
/**
 * Made once, outside the list: a new function at each draw would be a changed prop and defeat the
 * memo.
 */
const open = () => {};

function List() {
  const { picked, actions } = usePickedTickets('here');
  return (
    <>
      <button type="button" onClick={actions.start}>
        Select
      </button>
      {tickets.map((ticket) => (
        <TicketRow
          key={ticket.id}
          ticket={ticket}
          showsStatus={false}
          mailboxLabel={null}
          isLeft={false}
          onOpen={open}
          isPicked={picked && picked.has(ticket.id)}
          onPick={actions.toggle}
        />
      ))}
    </>
  );
}

test('picking one of a hundred rows draws no other anew', () => {
  render(
    <MemoryRouter>
      <MeProvider me={me} refresh={refresh}>
        <List />
      </MeProvider>
    </MemoryRouter>,
  );
  // By their words: reading out the names of a hundred rows takes seconds here.
  fireEvent.click(screen.getByText('Select'));
  // Starting to pick turns `isPicked` from null to false in every row, so all of them draw. Those
  // draws are not what is measured.
  drawn.mockClear();
  const row = screen.getByText('Ticket 7').closest('[role="checkbox"]') as HTMLElement;
  fireEvent.click(row);
  expect(row.getAttribute('aria-checked')).toBe('true');
  fireEvent.keyDown(row, { key: ' ' });
  expect(row.getAttribute('aria-checked')).toBe('false');
  // One draw for the click that picks ticket 7 and one for the space key that drops it.
  expect(drawn.mock.calls).toEqual([[7], [7]]);
});
