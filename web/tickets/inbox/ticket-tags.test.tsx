/*
 * Checks which badges of a row are loud, meaning without the `quiet` class. Each case gives what
 * sets its ticket apart, whether the view shows states, and the words expected to be loud, in
 * order.
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import badge from '#web/foundation/ui/badge.module.css';
import { TicketTags } from './ticket-tags.tsx';

/**
 * The same id as the person in the last case, which is why that badge says "you".
 */
const me = { membership: { id: 'ann' } } as Me;
const category = { name: 'Repairs', color: 'blue' };

test.each([
  ['what presses most', { status: 'needs_reply', priority: 'urgent', draftBy: 'ketto_ai' }, true, ['Urgent']],
  ['its state, where several are listed', { status: 'needs_reply' }, true, ['Needs reply']],
  ['nothing where all wait on their customers', { status: 'waiting' }, false, []],
  [
    'whom it waits on instead',
    { status: 'waiting', waitingOn: { kind: 'member', person: { membershipId: 'ann', name: 'Ann' } } },
    false,
    ['Waiting on you'],
  ],
] as const)('of all that a row tells one thing is loud: %s', (_, ticket, showsStatus, loud) => {
  // The case is spread last, so its `urgent` replaces the `normal` given here.
  const item = { priority: 'normal', messageCount: 3, category, internal: false, ...ticket };
  const { container } = render(
    <MeProvider me={me} refresh={async () => {}}>
      <TicketTags ticket={item as unknown as TicketListItem} showsStatus={showsStatus} mailboxLabel={null} />
    </MeProvider>,
  );
  const badges = [...container.querySelectorAll(`.${badge.badge}`)];
  // At least one quiet badge has to be there too. Otherwise the case that expects nothing loud
  // would pass on a row without badges.
  expect(badges.length).toBeGreaterThan(loud.length);
  expect(
    badges
      .filter(({ classList }) => !classList.contains(badge.quiet ?? ''))
      .map(({ textContent }) => textContent),
  ).toEqual(loud);
});
