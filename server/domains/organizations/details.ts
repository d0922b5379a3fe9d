/*
 * Shows and changes what an organization says about itself. Name and time zone live in
 * `organizations`, the ways to reach it in `organizationDetails`, and both routes answer the two
 * joined. A change runs as one write, then tells open pages.
 */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { OrganizationDetails } from '#shared/records/organizations.ts';
import { type OrganizationChange, organizationRule } from '#shared/rules/organizations.ts';

export const detailsRoutes = [
  route('GET', '/company', {}, ({ member }) => detailsFor(member)),
  route('PATCH', '/company', { can: 'varno.manage', body: organizationRule }, ({ member, body }) => {
    // The answer is read after the write, so it shows the new state.
    write(() => change(member.organizationId, body));
    return detailsFor(member);
  }),
];

function detailsFor({ organizationId, permissions }: Member): OrganizationDetails {
  // The left join still finds an organization that has no details; those fields are then null.
  const details = get<Omit<OrganizationDetails, 'canEdit' | 'canDelete'>>(
    sql`select name, timezone, address, phone, email, website, createdAt
        from organizations left join organizationDetails using (id) where id = ${organizationId}`,
  );
  if (!details) throw notFound();
  return {
    ...details,
    canEdit: permissions.includes('varno.manage'),
    canDelete: permissions.includes('organization.delete'),
  };
}

function change(organizationId: string, { name, timezone, ...reached }: OrganizationChange): void {
  const isIt = sql`id = ${organizationId}`;
  // Must be read before the update, or the comparison at the end would find no difference.
  const before = get<{ name: string }>(sql`select name from organizations where ${isIt}`);
  update('organizations', { name, timezone }, isIt);
  // Those that are older than their details have none yet.
  run(
    sql`insert into organizationDetails (id, foundedAt) select id, createdAt from organizations where ${isIt}
        on conflict do nothing`,
  );
  // Needs the row that the insert above makes sure of; an update alone would change nothing for an
  // organization without one.
  update('organizationDetails', reached, isIt);
  emit({ organizationId }, { type: 'settings' });
  // Every page shows the name, and knows it from the sign-in.
  if (name !== undefined && name !== before?.name) resetPages({ organizationId });
}
