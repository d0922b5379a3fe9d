/** Who takes the new tickets of a mailbox, as it has been set up. */
import { all, get, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { namedMembers, thoseWho } from '#server/domains/people/public/members.ts';
import type { MailboxAssignment } from '#shared/records/mailboxes.ts';
import { type MailboxAssignmentChange, mailboxAssignmentRule } from '#shared/rules/mailboxes.ts';
import { managedMailbox } from '../connecting/managed.ts';
import { chosenPeople } from './access.ts';

const AS_THE_ORGANIZATION: MailboxAssignment = { mode: 'vavado', people: [], person: null };

/** `stored`: as the mailbox has it. Whoever cannot be given its tickets any more is not among them. */
export function assignmentOf(mailboxId: string, stored: string | null): MailboxAssignment {
  if (stored === null) return AS_THE_ORGANIZATION;
  const { mode, people, person } = JSON.parse(stored) as MailboxAssignment;
  return {
    mode,
    people: people.length > 0 ? takersAmong(mailboxId, people) : [],
    person: (person && takersAmong(mailboxId, [person])[0]) ?? null,
  };
}

/** What has no mailbox, such as a chat on the website, goes the way of the organization. */
export function mailboxAssignment(mailboxId: string | null): MailboxAssignment {
  const mailbox = get<{ id: string; assignment: string | null }>(
    sql`select id, assignment from mailboxes where id = ${mailboxId}`,
  );
  return mailbox ? assignmentOf(mailbox.id, mailbox.assignment) : AS_THE_ORGANIZATION;
}

/** Whose new tickets wait until somebody picks them up by hand. */
export const mailboxesWithoutTaker = (organizationId: string): string[] =>
  all<{ id: string }>(
    sql`select id from mailboxes where organizationId = ${organizationId} and assignment ->> '$.mode' = 'none'`,
  ).map(({ id }) => id);

/** Those of the people who can be given the mailbox's tickets: they see them, and may answer. */
export function takersAmong(mailboxId: string | null, membershipIds: readonly string[]): string[] {
  const chosen = chosenPeople(mailboxId);
  return thoseWho('ticket.work', membershipIds).filter((id) => chosen?.includes(id) ?? true);
}

export const assignmentRoute = route(
  'PUT',
  '/mailboxes/:managed/assignment',
  { can: 'varno.manage', sees: { managed: managedMailbox }, body: mailboxAssignmentRule },
  ({ member, managed, body }) =>
    write(() => {
      const assignment = possible(managed, body);
      update('mailboxes', { assignment: JSON.stringify(assignment) }, sql`id = ${managed.id}`);
      emit({ organizationId: member.organizationId }, { type: 'settings' });
      return assignment;
    }),
);

/** People who lost the mailbox while the page was open drop out. */
function possible(
  { id, organizationId }: { id: string; organizationId: string },
  change: MailboxAssignmentChange,
): MailboxAssignment {
  const { mode, membershipIds, membershipId } = change;
  const among = (chosen: readonly string[]) =>
    takersAmong(
      id,
      namedMembers(organizationId, chosen).map((colleague) => colleague.membershipId),
    );
  const people = mode === 'share_evenly' ? among(membershipIds) : [];
  const [person = null] = mode === 'one' && membershipId ? among([membershipId]) : [];
  const field = mode === 'one' ? 'membershipId' : 'membershipIds';
  if ((mode === 'share_evenly' && people.length === 0) || (mode === 'one' && person === null)) {
    throw new Refusal(422, 'invalid', 'Nobody you chose can be given this mailbox’s tickets any more.', [
      field,
    ]);
  }
  return { mode, people, person };
}
