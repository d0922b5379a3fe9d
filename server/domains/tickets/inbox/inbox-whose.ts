/** Each person's remembered choice of whose tickets their inbox shows. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { InboxWhose } from '#shared/records/tickets.ts';
import type { InboxWhoseChange } from '#shared/rules/tickets.ts';
import type { WhoseChoice } from '#shared/vocabulary/tickets.ts';

/**
 * Undefined stands for no usable choice: the route then answers with its own default, and
 * ticketCounts leaves its chosen number null.
 */
export function savedWhose({ membershipId, organizationId }: Member): InboxWhose | undefined {
  const row = get<{ whose: WhoseChoice; people: string; unassigned: number }>(
    sql`select whose, people, unassigned from inboxWhose where membershipId = ${membershipId}`,
  );
  if (!row) return undefined;
  // The row keeps ids alone. Names are looked up at each reading, and whoever has left the team
  // drops out here while the row stays as it was.
  const people = namedMembers(organizationId, JSON.parse(row.people) as string[]);
  // All whom they chose have left: nobody meant everyone's.
  if (row.whose === 'people' && people.length === 0 && !row.unassigned) return undefined;
  return { whose: row.whose, people, unassigned: row.unassigned === 1 };
}

export function saveWhose(member: Member, { whose, people, unassigned }: InboxWhoseChange): void {
  const { membershipId, organizationId } = member;
  // The set keeps an id sent twice from looking like a missing person. This comes before the
  // write, so a refusal leaves the earlier choice in place.
  if (namedMembers(organizationId, people).length < new Set(people).size) {
    throw new Refusal(422, 'invalid', 'Someone you chose is not on the team any more.', ['people']);
  }
  const ids = JSON.stringify(people);
  // One row for each person: a second save replaces the choice. The values go in by position and
  // must follow the order of the table's columns.
  write(() =>
    run(
      sql`insert into inboxWhose values (${membershipId}, ${organizationId}, ${whose}, ${ids}, ${unassigned})
          on conflict do update set whose = excluded.whose, people = excluded.people, unassigned = excluded.unassigned`,
    ),
  );
}
