/** Who sees a mailbox's tickets, as it is chosen for it. */
import { tellOfEnd } from '#server/core/areas.ts';
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { thoseWho } from '#server/domains/people/public/members.ts';
import type { MailboxAccess } from '#shared/vocabulary/mailboxes.ts';
import { chosenPeople } from '../public/access.ts';
import { requestOf } from '../public/requests.ts';

export type Seers = { access: MailboxAccess; membershipIds: readonly string[] };

/** Guests and those who have left drop out. */
export const possibleSeers = ({ access, membershipIds }: Seers): Seers => ({
  access,
  membershipIds: access === 'team' ? [] : thoseWho('ticket.view', [...new Set(membershipIds)]),
});

/** Part of a write. Whoever brought the mailbox always sees it. */
export function letSee(mailboxId: string, chosen: Seers): void {
  const brought = requestOf(mailboxId)?.requestedById;
  const { access, membershipIds } = possibleSeers({
    ...chosen,
    membershipIds: [...chosen.membershipIds, ...(brought ? [brought] : [])],
  });
  if (access === 'chosen' && membershipIds.length === 0) {
    throw new Refusal(422, 'invalid', 'Choose at least one person.', ['membershipIds']);
  }
  const before = chosenPeople(mailboxId);
  update('mailboxes', { access }, sql`id = ${mailboxId}`);
  run(sql`delete from mailboxPeople where mailboxId = ${mailboxId}`);
  const mailbox = get<{ organizationId: string }>(
    sql`select organizationId from mailboxes where id = ${mailboxId}`,
  );
  if (!mailbox) return;
  const { organizationId } = mailbox;
  for (const membershipId of membershipIds)
    insert('mailboxPeople', { mailboxId, membershipId, organizationId });
  emit({ organizationId }, { type: 'settings' });

  const after = access === 'team' ? null : membershipIds;
  const changed =
    before && after && [...before, ...after].filter((id) => !before.includes(id) || !after.includes(id));
  if (!before && !after) return;
  // Lists, counts, notes and discussions of tickets are all others now.
  if (!changed) resetPages({ organizationId });
  else if (changed.length > 0) resetPages({ membershipIds: changed });
  if (after && (!before || before.some((id) => !after.includes(id))))
    tellOfEnd('mailboxAccess', { mailboxId });
}
