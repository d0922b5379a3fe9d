import { tellOfEnd } from '#server/core/areas.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { needFreshSignIn } from '#server/core/fresh-sign-in.ts';
import { schedule } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { endAllMemberships } from '#server/domains/people/public/end-membership.ts';
import { deleteOrganizationRule } from '#shared/rules/organizations.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { ERASED_AFTER_DAYS, isSameName } from '#shared/vocabulary/organizations.ts';
import { eraseWhenDue } from './erasing/erase.ts';

export const deletionRoutes = [
  route(
    'POST',
    '/company/delete',
    { can: 'organization.delete', body: deleteOrganizationRule },
    ({ member, body }) => {
      const { organizationId } = member;
      const organization = get<{ name: string }>(
        sql`select name from organizations where id = ${organizationId}`,
      );
      // Asked before the sign-in: nobody signs in again only to learn that they mistyped.
      if (!isSameName(body.confirmName, organization?.name ?? '')) {
        throw new Refusal(422, 'invalid', 'That is not the name of this organization.', ['confirmName']);
      }
      needFreshSignIn(member);
      write(() => deleteOrganization(organizationId));
    },
  ),
];

/** Part of a write: nobody is in it from now on, and nothing goes out of it. Its records are erased later. */
function deleteOrganization(organizationId: string): void {
  tellOfEnd('organization', { organizationId });
  update('organizations', { deletedAt: now() }, sql`id = ${organizationId}`);
  endAllMemberships(organizationId);
  schedule(eraseWhenDue, fromNow(ERASED_AFTER_DAYS * DAY_MS), { organizationId });
}
