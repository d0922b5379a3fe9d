/*
 * Asks SQLite how it would run typical ticket queries and checks that it uses an index or key. The
 * queries are explained, not run, so the test needs no tickets.
 */
import { expect, test } from 'vitest';
import { memberOf } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { visibleTickets } from './public/access.ts';

const planOf = (query: Sql) =>
  all<{ detail: string }>(sql`explain query plan ${query}`).map(({ detail }) => detail);

test('a few tickets are found without reading all of the organization', () => {
  const server = openTestServer();
  const ann = server.join(server.organization(), 'Ann');
  const member = memberOf({ ...ann, sessionId: '', authenticator: false });
  if (!member) throw new Error('She is on the team.');
  const some = sql`select number from tickets where ${visibleTickets(member)}`;
  expect(planOf(sql`${some} and id in ${anyOf(['a', 'b'])}`)[0]).toContain('(id=?)');
  expect(planOf(sql`${some} and rowKey in ${anyOf([1, 2])}`)[0]).toContain('(rowid=?)');
  // The inbox reads its newest ones, in their order.
  const newest = sql`order by lastMessageAt desc, rowKey desc limit 50`;
  // LAST TERM in the plan means that the index already gives the order by lastMessageAt, and only
  // rows with the same time are sorted by rowKey. A full sort would read every match before the
  // limit of 50.
  expect(planOf(sql`${some} and deletedAt is null ${newest}`).join()).toMatch(/allTickets.*LAST TERM/);
  expect(planOf(sql`${some} and inboxView = 'done' ${newest}`).join()).toMatch(/inbox .*LAST TERM/);
});
