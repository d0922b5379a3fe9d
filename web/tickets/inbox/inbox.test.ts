/*
 * Checks the rules behind the inbox without drawing it: how an address and a saved choice become a
 * place, which numbers and which line go with each choice of people, and how mailboxes are
 * labelled. The functions are called directly with fixed data, so no server or cache takes part.
 */
import { expect, test } from 'vitest';
import type { InboxWhose, TicketCounts } from '#shared/records/tickets.ts';
import { type InboxPlace, NO_FILTERS, placeOf } from './place.ts';
import { mailboxLabelOf } from './ticket-list.tsx';
import { inboxCountsLine, viewCount } from './views.ts';

const someone = 'c0ffee00-0000-4000-8000-000000000001';
const chosen: InboxWhose = {
  whose: 'people',
  people: [{ membershipId: someone, name: 'Ben' }],
  unassigned: false,
};
const everyone: InboxWhose = { whose: 'all', people: [], unassigned: false };

// Each row names only the fields it is about, as the comparison is partial. `view=all` alone falls
// back to the replies, but holds together with a search. A search of one space counts as none and
// takes `match` away with it. A client without a view gives all tickets of everyone, even against
// a saved choice.
test.each<[address: string, saved: InboxWhose | undefined, place: Partial<InboxPlace>]>([
  ['', undefined, { view: 'needs_reply', whose: 'me' }],
  ['', everyone, { whose: 'all' }],
  ['view=all', undefined, { view: 'needs_reply' }],
  ['view=nonsense&who=nonsense', chosen, { view: 'needs_reply', whose: 'people' }],
  ['view=all&q=%20&match=words', undefined, { view: 'needs_reply', filters: NO_FILTERS }],
  [
    'view=all&q=dog&match=words',
    undefined,
    { view: 'all', filters: { ...NO_FILTERS, q: 'dog', match: 'words' } },
  ],
  ['client=1', chosen, { view: 'all', whose: 'all' }],
  ['client=1&view=needs_reply&who=me', everyone, { view: 'needs_reply', whose: 'me' }],
  [`who=${someone}&view=done`, everyone, { view: 'done', whose: someone }],
  // A colleague's link: whom they chose is not in it.
  ['who=people', everyone, { whose: 'all' }],
])('“%s” shows what it says', (address, saved, place) => {
  expect(placeOf(new URLSearchParams(address), saved)).toMatchObject(place);
});

/**
 * The counts for oneself, nobody, chosen people and everyone are 1, 2, 4 and 9, so a number taken
 * from the wrong one shows up.
 */
const counts: TicketCounts = {
  mine: 1,
  unassigned: 2,
  needs_reply: 9,
  chosen: 4,
  drafts: 3,
  waiting: 0,
  automatic: 5,
  spam: 0,
  snoozed: 1,
  deleted: 0,
};

// The numbers stand in the order of `views` below. For everyone, 0 waiting is told as 0, while 0
// spam is told as no number.
test.each([
  ['me', [1], '1 needs your reply. 2 are not given to anyone yet.'],
  ['none', [2], '9 need a reply, 1 of them yours, 2 not given to anyone yet.'],
  ['people', [4], '9 need a reply, 1 of them yours, 2 not given to anyone yet.'],
  ['all', [9, 0, 5, undefined, 3], '9 need a reply, 1 of them yours, 2 not given to anyone yet.'],
  [someone, [undefined], '9 need a reply, 1 of them yours, 2 not given to anyone yet.'],
])('the numbers of %s', (whose, numbers, line) => {
  const views = ['needs_reply', 'waiting', 'automatic', 'spam', 'drafts'] as const;
  const told = views.map((view) => viewCount(view, whose, counts));
  // Reading past the end of a short row gives undefined, so [1] also expects that the other four
  // views have no number.
  expect(told).toEqual(views.map((_, place) => numbers[place]));
  expect(inboxCountsLine(counts, whose)).toBe(line);
});

test('mailboxes of the same name are told apart by their address', () => {
  // The other mailboxes get their name as id and no address. A label is needed only beside another
  // mailbox, and names that differ just in case count as the same.
  const label = (mailbox: { id: string; name: string; address: string | null }, ...others: string[]) =>
    mailboxLabelOf({ mailbox }, [mailbox, ...others.map((name) => ({ id: name, name }))]);
  const office = { id: '1', name: 'Office', address: 'office@us.example' };
  expect(label(office)).toBeNull();
  expect(label(office, 'Sales')).toBe('Office');
  expect(label(office, 'OFFICE')).toBe('office@us.example');
  expect(label({ ...office, address: null }, 'OFFICE')).toBe('Office');
});
