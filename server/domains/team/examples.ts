/*
 * Makes, for each route path with an id in it, a real record in the given person's organization
 * and answers the id to put there.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { type Examples, makePerson, type TestPerson } from '#server/core/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';

function makeInvitation({ organizationId }: TestPerson): string {
  const id = randomUUID();
  // The row's own id stands in for the hash, which keeps it different for each invitation.
  const invitation = { email: 'gus@mail.example', history: 'all', tokenHash: id };
  write(() =>
    insert('invitations', { id, organizationId, ...invitation, expiresAt: now(), createdAt: now() }),
  );
  return id;
}

const makeColleague = ({ organizationId }: TestPerson) => makePerson(organizationId, 'Cleo').membershipId;

export const examples: Examples = {
  team: {
    '/guests/invitations/:invitation': makeInvitation,
    '/organization/invitations/:invitation': makeInvitation,
    '/organization/members/:colleague': makeColleague,
    '/organization/members/:anybody': makeColleague,
    '/team/former/:former': (person) => {
      // A former member has to have been one first, so a colleague is made and the membership
      // ended. The id stays the same.
      const id = makeColleague(person);
      endMembership(id);
      return id;
    },
  },
};
