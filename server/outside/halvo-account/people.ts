/** The people who have accounts, as the pages show them. */
import { accountOfToken } from '#server/core/accounts.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import { sessionToken } from '#server/core/routes.ts';
import { type MemberRole, ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import type { AccountPerson } from './pages.ts';

type Job = { role: MemberRole; guest: number; company: string };

/**
 * A condition to pass to `people`. It says `users.id` in full because the query there joins other
 * tables.
 */
export const hasNoPassword = sql`users.id not in (select userId from accountPasswords)`;

export function signedInPerson(request: Request): AccountPerson | undefined {
  const account = accountOfToken(sessionToken(request) ?? '');
  return account && personOf(account.userId);
}

export const personOf = (userId: string): AccountPerson | undefined => people(sql`users.id = ${userId}`)[0];

/**
 * One row for each person, in the order in which they joined. The left joins keep those without a
 * company: their one row has a null role, which the filter drops, so `jobs` is '[]' and `about`
 * ends up empty.
 */
export function people(condition: Sql): AccountPerson[] {
  const rows = all<{ id: string; name: string; email: string; jobs: string }>(
    sql`select users.id, displayName as name, email,
          json_group_array(json_object('role', role, 'guest', guest, 'company', organizations.name))
            filter (where role is not null) as jobs
        from users left join members on userId = users.id left join organizations on organizations.id = organizationId
        where ${condition} group by users.id order by users.createdAt, users.rowid`,
  );
  // Being a guest outranks the role: { guest: 1, company: 'Finch' } reads “Guest at Finch”
  // whatever the role is.
  return rows.map(({ jobs, ...person }) => ({
    ...person,
    about: (JSON.parse(jobs) as Job[])
      .map(({ role, guest, company }) => `${guest ? 'Guest' : ROLE_LABELS[role]} at ${company}`)
      .join(', '),
  }));
}
