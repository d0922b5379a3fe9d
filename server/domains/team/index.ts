/**
 * Who is on the team: its members and their roles, and who has left.
 *
 * invitations/  links that bring people in: colleagues to the team, guests to channels
 * adding.ts     people who are added without an e-mail, with a password for their first sign-in
 * former.ts     whose work waits for somebody, and who takes it over
 * elsewhere.ts  the maker's other apps, which can be asked to take somebody out too
 */
import { run, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { addingRoutes } from './adding.ts';
import { elsewhereRoutes } from './elsewhere.ts';
import { formerRoutes } from './former.ts';
import { acceptingRoutes } from './invitations/accepting.ts';
import { colleagueRoutes } from './invitations/colleagues.ts';
import { guestRoutes } from './invitations/guests.ts';
import { invitedAddressOf, withdrawInvitations } from './invitations/links.ts';
import { memberRoutes } from './members.ts';
import { teamTables } from './tables.ts';

export const domain: Domain = {
  name: 'team',
  after: ['chat'],
  tables: teamTables,
  notExported: ['invitations', 'invitedChannels', 'handOvers', 'removalsElsewhere'],
  atEnd: {
    membership: ({ organizationId, membershipId }) => withdrawInvitations(organizationId, membershipId),
    organization: ({ organizationId }) => {
      run(sql`delete from invitations where organizationId = ${organizationId}`);
    },
  },
  invitedAddress: invitedAddressOf,
  atReturn: ({ membershipId }) => {
    run(sql`delete from handOvers where membershipId = ${membershipId}`);
  },
  routes: [
    ...memberRoutes,
    ...addingRoutes,
    ...formerRoutes,
    ...elsewhereRoutes,
    ...colleagueRoutes,
    ...guestRoutes,
    ...acceptingRoutes,
  ],
};
