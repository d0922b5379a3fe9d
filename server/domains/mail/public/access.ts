/** Who sees a mailbox's tickets: everyone on the team, or only the people chosen for it, whatever their role. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, run, type Sql, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';

/** Mailboxes that were removed are among them, since their tickets stay. */
export function hiddenMailboxes({ organizationId, membershipId }: Member): string[] {
  const rows = all<{ id: string }>(
    sql`select id from mailboxes
        where organizationId = ${organizationId} and access = 'chosen' and not exists
          (select 1 from mailboxPeople where mailboxId = id and membershipId = ${membershipId})`,
  );
  return rows.map(({ id }) => id);
}

/** A condition on the table `tickets`: everybody on the team sees it. For what is written once for several people. */
export const isSeenByAll: Sql = sql`(tickets.mailboxId is null
    or tickets.mailboxId not in (select id from mailboxes where access = 'chosen'))`;

/** A mailbox that is in use, for those who see its tickets. */
export const visibleMailbox = recordOf<{ organizationId: string; address: string }>(
  sql`mailboxes`,
  (
    member,
  ) => sql`organizationId = ${member.organizationId} and removedAt is null and status <> 'pending_approval'
      and id not in ${anyOf(hiddenMailboxes(member))}`,
  'This mailbox is not here any more.',
);

/** The people chosen for a mailbox; null when everyone on the team sees it. */
export function chosenPeople(mailboxId: string | null): string[] | null {
  const mailbox = get<{ access: string }>(sql`select access from mailboxes where id = ${mailboxId}`);
  if (mailbox?.access !== 'chosen') return null;
  const rows = all<{ membershipId: string }>(
    sql`select membershipId from mailboxPeople join members on members.id = membershipId where mailboxId = ${mailboxId}`,
  );
  return rows.map(({ membershipId }) => membershipId);
}

/**
 * A condition on ids of mailboxes: this one, and those in use whose tickets the same people see. An e-mail to several of them is one,
 * and a conversation may go on in any.
 */
export function seenAlike(mailboxId: string): Sql {
  const mailbox = get<{ organizationId: string; access: string }>(
    sql`select organizationId, access from mailboxes where id = ${mailboxId}`,
  );
  const peopleOf = (id: Sql) =>
    sql`(select membershipId from mailboxPeople join members on members.id = membershipId where mailboxId = ${id})`;
  const [own, other] = [peopleOf(sql`${mailboxId}`), peopleOf(sql`mailboxes.id`)];
  return sql`in (select id from mailboxes where id = ${mailboxId} or (organizationId = ${mailbox?.organizationId}
      and removedAt is null and status <> 'pending_approval' and access = ${mailbox?.access} and (access = 'team'
        or not exists (select * from ${own} except select * from ${other})
          and not exists (select * from ${other} except select * from ${own}))))`;
}

/** Part of a write: somebody of the team sees the mailbox's tickets from now on. */
export function letIntoMailbox(mailboxId: string, membershipId: string): void {
  const mailbox = get<{ organizationId: string }>(
    sql`select organizationId from mailboxes where id = ${mailboxId}`,
  );
  const isNew = run(
    sql`insert into mailboxPeople (mailboxId, membershipId, organizationId)
        select ${mailboxId}, id, organizationId from members
        where id = ${membershipId} and organizationId = ${mailbox?.organizationId} and not guest
        on conflict do nothing`,
  );
  if (isNew && mailbox) emit(mailbox, { type: 'settings' });
}
