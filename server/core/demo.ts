/** What the areas' demo data have in common: the demo companies' people, and times that look lived in. */
import { fromNow, nowInMs } from './clock.ts';
import { all, get, type Sql, sql } from './database.ts';
import { onLoopback } from './settings.ts';

export const MARLOW_FINCH = 'Marlow & Finch';
export const CAFE_LINDEN = 'Café Linden';

export type DemoTeam = {
  organizationId: string;
  members: readonly { id: string; name: string }[];
  /** The membership of the person with this first name. */
  idOf: (firstName: string) => string;
};

export function demoTeam(company: string): DemoTeam {
  const organization = get<{ id: string }>(sql`select id from organizations where name = ${company}`);
  if (!organization) throw new Error(`There is no demo company called ${company}.`);
  const members = all<{ id: string; name: string }>(
    sql`select memberships.id, displayName as name from memberships join users on users.id = userId
        where organizationId = ${organization.id}`,
  );
  return {
    organizationId: organization.id,
    members,
    idOf: (firstName) => {
      const member = members.find(({ name }) => name.startsWith(`${firstName} `));
      if (!member) throw new Error(`${firstName} does not work at ${company}.`);
      return member.id;
    },
  };
}

/**
 * Demo people have no password, and only somebody at this computer can be one of them. Where others reach the server, nothing goes to
 * them, nor to a company that has nobody else. `userId`: a column.
 */
export const canSignIn = (userId: Sql): Sql =>
  onLoopback() ? sql`true` : sql`${userId} in (select userId from accountPasswords)`;

export const minutesAgo = (minutes: number): string => fromNow(-minutes * 60_000);

/** A time like '08:30', so many working days before today. */
export function workday(daysBack: number, clock: string): string {
  const day = new Date(nowInMs());
  const [hours, minutes] = clock.split(':').map(Number);
  for (let left = daysBack; left > 0; ) {
    day.setDate(day.getDate() - 1);
    if (day.getDay() !== 0 && day.getDay() !== 6) left -= 1;
  }
  day.setHours(hours ?? 0, minutes, 0, 0);
  return day.toISOString();
}
