import { all, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';

/** Those who are in the organization, with their names, in the order given. Who has left is not among them. */
export function namedMembers(
  organizationId: string,
  membershipIds: readonly string[],
): { membershipId: string; name: string }[] {
  return all(
    sql`select members.id as membershipId, displayName as name
        from json_each(${JSON.stringify(membershipIds)})
          join members on members.id = value join users on users.id = userId
        where organizationId = ${organizationId} order by key`,
  );
}

/** For requests that name people: `field` is where they do. */
export function needMembers(organizationId: string, membershipIds: readonly string[], field: string): void {
  if (namedMembers(organizationId, membershipIds).length === membershipIds.length) return;
  throw new Refusal(422, 'invalid', 'Someone you chose is not on the team any more.', [field]);
}
