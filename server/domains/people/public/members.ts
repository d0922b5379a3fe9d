import { tellOfEnd } from '#server/core/areas.ts';
import { all, anyOf, type Sql, sql, update } from '#server/core/database.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import { permissionsOf } from '#server/core/permissions.ts';
import { Refusal } from '#server/core/refusal.ts';
import { MEMBER_ROLES, type MemberRole, type Permission } from '#shared/vocabulary/membership.ts';

/** The name of somebody who is on the team or was, in a statement: `${memberName(sql`authorId`)} as author`. */
export const memberName = (membershipId: Sql): Sql =>
  sql`(select displayName from memberships as named join users on users.id = named.userId where named.id = ${membershipId})`;

export const firstNameOf = (name: string): string => name.trim().split(/\s+/)[0] ?? '';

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

/** Part of a write. */
export function giveRole(organizationId: string, membershipId: string, role: MemberRole): void {
  update('memberships', { role }, sql`id = ${membershipId}`);
  tellOfEnd('role', { organizationId, membershipId });
  // What they may see and do is different now, on the pages that are open too.
  resetPages({ membershipIds: [membershipId] });
  emit({ organizationId }, { type: 'people' });
}

const notOnTheTeam = (field: string) =>
  new Refusal(422, 'invalid', 'Someone you chose is not on the team any more.', [field]);

/** For requests that name people: `field` is where they do. */
export function needMembers(organizationId: string, membershipIds: readonly string[], field: string): void {
  if (namedMembers(organizationId, membershipIds).length !== membershipIds.length) throw notOnTheTeam(field);
}

/** The same where guests cannot be chosen. */
export function needColleagues(
  organizationId: string,
  membershipIds: readonly string[],
  field: string,
): void {
  needMembers(organizationId, membershipIds, field);
  if (thoseWho('chat.use', membershipIds).length !== membershipIds.length) throw notOnTheTeam(field);
}

/** A condition on the view `members`: those who may do this. */
export function membersWho(can: Permission): Sql {
  const roles = MEMBER_ROLES.filter((role) => permissionsOf(role, false).includes(can));
  return sql`(not members.guest and members.role in ${anyOf(roles)})`;
}

/** Those of the people who may do this, in the order given. */
export function thoseWho(can: Permission, membershipIds: readonly string[]): string[] {
  const rows = all<{ id: string }>(
    sql`select members.id from json_each(${JSON.stringify(membershipIds)}) join members on members.id = value
        where ${membersWho(can)} order by key`,
  );
  return rows.map(({ id }) => id);
}

export function everyoneWho(can: Permission, organizationId: string): string[] {
  const rows = all<{ id: string }>(
    sql`select id from members where organizationId = ${organizationId} and ${membersWho(can)}`,
  );
  return rows.map(({ id }) => id);
}

/** Those on the team whom these names mean beyond doubt, by the name in small letters: the whole one, or a first name alone. */
export function membersCalled(organizationId: string, names: readonly string[]): ReadonlyMap<string, string> {
  const people = all<{ id: string; name: string }>(
    sql`select members.id, displayName as name from members join users on users.id = userId
        where organizationId = ${organizationId} and not guest`,
  );
  const called = (name: string) => {
    const whole = people.filter((person) => person.name.toLowerCase() === name);
    const matching =
      whole.length > 0 ? whole : people.filter((person) => firstNameOf(person.name).toLowerCase() === name);
    return matching.length === 1 ? matching[0]?.id : undefined;
  };
  return new Map(
    names.flatMap((name) => {
      const known = name.trim().toLowerCase();
      const id = called(known);
      return id === undefined ? [] : [[known, id] as const];
    }),
  );
}

export const teamNames = (organizationId: string, most: number): string[] =>
  all<{ name: string }>(
    sql`select displayName as name from members join users on users.id = userId
        where organizationId = ${organizationId} and not guest order by displayName limit ${most}`,
  ).map(({ name }) => name);
