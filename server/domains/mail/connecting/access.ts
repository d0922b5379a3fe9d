/** Who sees a mailbox's tickets, as it is chosen for it. */
import { tellOfEnd } from '#server/core/areas.ts';
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { namedMembers, thoseWho } from '#server/domains/people/public/members.ts';
import type { MailboxAccess } from '#shared/vocabulary/mailboxes.ts';
import { chosenPeople } from '../public/access.ts';
import { requestOf } from '../public/requests.ts';

/**
 * With 'team' the ids count for nothing and are emptied below; with 'chosen' they name the people.
 */
export type Seers = { access: MailboxAccess; membershipIds: readonly string[] };

/** Guests and those who have left drop out, and so does everyone from elsewhere. */
export function possibleSeers(organizationId: string, { access, membershipIds }: Seers): Seers {
  // Emptied, so that two choices of the team compare as the same in `areSame`, whatever ids came
  // with them.
  if (access === 'team') return { access, membershipIds: [] };
  const colleagues = namedMembers(organizationId, thoseWho('ticket.view', [...new Set(membershipIds)]));
  return { access, membershipIds: colleagues.map(({ membershipId }) => membershipId) };
}

/** Whoever brought the mailbox always sees it. */
function seersOf(mailboxId: string, { access, membershipIds }: Seers): Seers {
  const mailbox = get<{ organizationId: string }>(
    sql`select organizationId from mailboxes where id = ${mailboxId}`,
  );
  const brought = requestOf(mailboxId)?.requestedById;
  // Added before the filter in `possibleSeers`, so whoever brought the mailbox but has left since
  // still drops out.
  const all = [...membershipIds, ...(brought ? [brought] : [])];
  return possibleSeers(mailbox?.organizationId ?? '', { access, membershipIds: all });
}

/** Whether these very people see it already. */
export function isSeenSo(mailboxId: string, chosen: Seers): boolean {
  const people = chosenPeople(mailboxId);
  return areSame(seersOf(mailboxId, chosen), {
    access: people ? 'chosen' : 'team',
    membershipIds: people ?? [],
  });
}

/**
 * Order and repeats make no difference: [a, b] and [b, a, a] are the same.
 */
export const areSame = (one: Seers, other: Seers): boolean =>
  one.access === other.access &&
  new Set(one.membershipIds).symmetricDifference(new Set(other.membershipIds)).size === 0;

/** Part of a write. */
export function letSee(mailboxId: string, chosen: Seers): void {
  const { access, membershipIds } = seersOf(mailboxId, chosen);
  // Checked after the filter, so a list in which nobody remains is refused like an empty one,
  // before anything is written.
  if (access === 'chosen' && membershipIds.length === 0) {
    throw new Refusal(422, 'invalid', 'Choose at least one person.', ['membershipIds']);
  }
  // Read before the rows are replaced, or the old state could not be compared with the new one.
  // Null stands for the whole team.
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
  // Those who gain or lose sight of it: from [a, b] to [b, c] gives a and c. It is null when
  // either side is the team, and then the whole organization reads its pages again.
  const changed =
    before && after && [...before, ...after].filter((id) => !before.includes(id) || !after.includes(id));
  if (!before && !after) return;
  // Lists, counts, notes and discussions of tickets are all others now.
  if (!changed) resetPages({ organizationId });
  else if (changed.length > 0) resetPages({ membershipIds: changed });
  // Only when somebody may have lost sight of it: from the team to chosen people, or when one of
  // those before is gone. Adding people or opening it to the team ends nothing.
  if (after && (!before || before.some((id) => !after.includes(id))))
    tellOfEnd('mailboxAccess', { mailboxId });
}
