import { all, sql } from '#server/core/database.ts';

/** Those of the memberships that are in the organization, with their names, in the order given. */
export function namedMembers(
  organizationId: string,
  membershipIds: readonly string[],
): { membershipId: string; name: string }[] {
  return all(
    sql`select memberships.id as membershipId, displayName as name
        from json_each(${JSON.stringify(membershipIds)})
          join memberships on memberships.id = value join users on users.id = userId
        where organizationId = ${organizationId} order by key`,
  );
}
