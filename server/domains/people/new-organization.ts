/** An organization that somebody founds. They own it, and it is the one in which they work from then on. */

import { randomUUID } from 'node:crypto';
import { type Account, moveSession } from '#server/core/accounts.ts';
import { withId } from '#server/core/attempts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { Refusal } from '#server/core/refusal.ts';
import { accountRoute } from '#server/core/routes.ts';
import { isAddressProved } from '#server/outside/halvo-account/addresses.ts';
import { companiesOf } from '#server/outside/halvo-apps/index.ts';
import type { Organization } from '#shared/records/me.ts';
import { type NewOrganization, newOrganizationRule } from '#shared/rules/organizations.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/**
 * The id is both key and reference, so an organization has at most one row here, and it goes when
 * the organization goes. If the founder's user is deleted, the row stays with founderId null.
 * SQLite counts nulls as different from each other, so rows without a founder or a clientKey never
 * clash in the unique pair.
 */
export const organizationTables = {
  'how an organization is reached, and who founded it': `
  create table organizationDetails (
    id text primary key references organizations on delete cascade,
    address text,
    phone text,
    email text,
    website text,
    founderId text references users on delete set null,
    foundedAt text not null,
    clientKey text,                           -- one founded twice is there once
    unique (founderId, clientKey)
  ) strict;`,
};

/**
 * Counted before the new one is inserted: with 9 the tenth is still founded, with 10 the next is
 * refused. The day is the last 24 hours, not the calendar's.
 */
const MOST_A_DAY = 10;

export const newOrganizationRoutes = [
  accountRoute('GET', '/organizations/elsewhere', {}, ({ account }) => ({
    data: companiesOf(account.userId),
  })),
  accountRoute('POST', '/organizations', { body: newOrganizationRule }, ({ account, body }) => {
    // A refusal is thrown out of here, so the streams are closed only when the founding succeeded.
    const founded = write(() => foundOrganization(account, body));
    // They were opened for another organization, or for none.
    closeStreamsOf(account.sessionId);
    return founded;
  }),
];

function foundOrganization(account: Account, request: NewOrganization): Organization {
  const { userId } = account;
  // The user's id takes the membership's place, since a founder may have none yet. A repeated
  // request must get the same id again, because the update below finds the first founding by it.
  // What remains in named is written as columns of organizations.
  const { id, details, ...named } = withId({ membershipId: userId }, request);
  // The nulls come first and the details replace them. On a repetition, a detail that is no longer
  // given is therefore cleared, not kept from the first time.
  const reached = { address: null, phone: null, email: null, website: null, ...details };
  // The answer was lost on its way, and meanwhile they may have thought of a better name, or chosen another company.
  const isThere = update('organizationDetails', reached, sql`id = ${id}`);
  if (isThere) update('organizations', named, sql`id = ${id}`);
  else {
    // The limit and the proof of the address concern new foundings only; a repetition has passed
    // them already.
    const lately = get<{ count: number }>(
      sql`select count(*) as count from organizationDetails
          where founderId = ${userId} and foundedAt > ${fromNow(-DAY_MS)}`,
    );
    if (!isAddressProved(userId)) {
      throw new Refusal(403, 'address', 'Confirm your email address first, in your Halvo Account.');
    }
    if (lately && lately.count >= MOST_A_DAY) {
      throw new Refusal(429, 'busy', 'You have set up many organizations today. Go on tomorrow.');
    }
    // The organization goes first because the details refer to its id.
    insert('organizations', { id, ...named, createdAt: now() });
    insert('organizationDetails', { id, ...reached, founderId: userId, foundedAt: now() });
    const membership = { id: randomUUID(), organizationId: id, userId, role: 'owner', createdAt: now() };
    insert('memberships', membership);
  }
  // Runs for a repetition as well, so the founder ends up at work there whichever answer reached
  // them.
  moveSession(account, id);
  return { id, name: named.name, role: 'owner' };
}
