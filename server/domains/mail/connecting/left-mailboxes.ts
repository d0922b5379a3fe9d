/** Mailboxes that somebody saw who has left: whoever takes their seat sees them too. */
import { all, run, sql } from '#server/core/database.ts';
import type { HandOver, LeftWork } from '#server/core/domain.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import { letIntoMailbox } from '../public/access.ts';

export const leftMailboxes: LeftWork = {
  leave: (membershipId) =>
    all<{ id: string }>(
      sql`select id from mailboxes join mailboxPeople on mailboxId = id
          where membershipId = ${membershipId} and access = 'chosen'`,
    ).map(({ id }) => id),
  waits: sql`exists (select 1 from mailboxes where mailboxes.id = recordId and access = 'chosen' and removedAt is null)`,
  /** Of a mailbox that was removed the tickets are still there: it goes along, to one successor like the others. */
  handOver: (mailboxIds, { successorId }) => {
    for (const id of mailboxIds) letIntoMailbox(id, successorId);
    if (mailboxIds.length > 0) resetPages({ membershipIds: [successorId] });
    return mailboxIds;
  },
};

/** Part of a write: new tickets that would have been given to one go to the other. */
export function giveNewTicketsTo({ leaverId, successorId, by: { organizationId } }: HandOver): void {
  const isNamed = run(
    sql`update mailboxes set assignment = replace(assignment, ${leaverId}, ${successorId})
        where organizationId = ${organizationId} and instr(assignment, ${leaverId}) and not instr(assignment, ${successorId})`,
  );
  if (isNamed) emit({ organizationId }, { type: 'settings' });
}

/** Part of the write in which they come back: a mailbox stays theirs only where nobody else sees it. */
export function leaveSharedMailboxes(membershipId: string): void {
  run(
    sql`delete from mailboxPeople as theirs where membershipId = ${membershipId} and exists (
          select 1 from mailboxPeople as others join members on members.id = others.membershipId
          where others.mailboxId = theirs.mailboxId and others.membershipId <> theirs.membershipId)`,
  );
}
