/*
 * Checks the link on a small page that prints its own address, so the link's text shows where the
 * router stands.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Link, MemoryRouter, useLocation } from 'react-router';
import { expect, test } from 'vitest';
import { useWayToInbox } from './way-to-inbox.ts';

function Page() {
  const { pathname, search } = useLocation();
  return <Link {...useWayToInbox()}>{pathname + search}</Link>;
}

test('a ticket leads back to the inbox as it was left, and a double click no further', () => {
  // The router starts at the last entry, the ticket. The page before the inbox is there to reveal
  // one step too many.
  const inbox = '/app/inbox?view=waiting';
  const ticket = { pathname: '/app/tickets/1', state: { inbox } };
  render(
    <MemoryRouter initialEntries={['/app', inbox, ticket]}>
      <Page />
    </MemoryRouter>,
  );
  const link = screen.getByRole('link');
  // Both come before the page has changed.
  act(() => {
    // Browsers number the clicks of a double click in detail, here 1 and 2.
    for (const detail of [1, 2]) fireEvent.click(link, { detail });
  });
  expect(link.textContent).toBe(inbox);
});
