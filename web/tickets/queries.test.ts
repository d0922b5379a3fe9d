/*
 * Seeds the query cache with lists that hold one ticket, applies a change to that ticket and
 * checks which lists lose the row. No component watches these lists, so they count as inactive,
 * the kind that `applyTicket` cleans.
 */
import { expect, test } from 'vitest';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { requestOf } from './inbox/list-ahead.ts';
import { placeOf } from './inbox/place.ts';
import { applyTicket, ticketListQuery } from './queries.ts';

test('a ticket that is changed leaves the lists it is not in any more, before anybody comes back to them', () => {
  const person = { membershipId: 'ben', name: 'Ben' };
  const row = { id: 't', status: 'waiting', category: { id: 'boilers' }, assignee: person } as TicketListItem;
  const listAt = (address: string) => {
    const place = placeOf(new URLSearchParams(`view=waiting&${address}`));
    return ticketListQuery(requestOf(place, undefined)).queryKey;
  };
  const addresses = ['who=all', 'who=me', 'who=all&category=boilers', 'who=all&q=water', 'who=all&client=c'];
  const left = (change: Partial<Ticket>) => {
    // The lists are filled anew for each change, because the one before has emptied some.
    // `applyTicket` cleans them before it first waits, so the cache can be read straight after the
    // call.
    for (const address of addresses) {
      appQueryCache.setQueryData(listAt(address), { pages: [{ data: [row], next: null }], pageParams: [''] });
    }
    void applyTicket({ ...row, ...change } as Ticket);
    return addresses.filter(
      (address) => appQueryCache.getQueryData(listAt(address))?.pages[0]?.data.length === 0,
    );
  };
  expect(left({ subject: 'No hot water' })).toEqual([]);
  expect(left({ assignee: null })).toEqual(['who=me']);
  expect(left({ category: null })).toEqual(['who=all&category=boilers']);
  expect(left({ status: 'done' })).toEqual(addresses);
});
