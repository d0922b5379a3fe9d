/**
 * Whoever is tagged under a ticket that they do not see can be let in: to that ticket, or to its whole mailbox. What the
 * writer chose takes effect when the message is posted, with the rights that they have then.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql } from '#server/core/database.ts';
import { hiddenMailboxes, letIntoMailbox } from '#server/domains/mail/public/access.ts';
import { letIntoTicket } from '#server/domains/tickets/public/guests.ts';
import type { Conversation, MentionAccess } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { AccessChoice } from '#shared/rules/chat.ts';
import type { MentionMemory } from '#shared/rules/conversations.ts';
import { membersIn } from '../public/access.ts';

type Discussion = Pick<Conversation, 'id' | 'ticket'>;

/** Outside of tickets' discussions everyone who is tagged is either there or not. */
const NOBODY: MentionAccess = { outside: [], mailbox: null, canGiveTicket: false, canGiveMailbox: false };

export function mentionAccessIn(member: Member, { id, ticket }: Discussion): MentionAccess {
  const mailbox = get<{ id: string; name: string }>(
    sql`select mailboxes.id, mailboxes.name from tickets join mailboxes on mailboxes.id = mailboxId
        where tickets.id = ${ticket?.id}`,
  );
  if (!mailbox) return NOBODY;
  const inside = new Set(membersIn(id));
  // People from outside the company never see a ticket.
  const team = all<MentionAccess['outside'][0]>(
    sql`select members.id as membershipId, choice as remembered
        from members left join mentionRules
          on taggedId = members.id and mailboxId = ${mailbox.id} and mentionRules.membershipId = ${member.membershipId}
        where members.organizationId = ${member.organizationId} and not guest`,
  );
  const seesMailbox = !hiddenMailboxes(member).includes(mailbox.id);
  return {
    outside: team.filter(({ membershipId }) => !inside.has(membershipId)),
    mailbox,
    canGiveTicket: member.permissions.includes('ticket.work'),
    canGiveMailbox: member.role === 'owner' || (member.role === 'admin' && seesMailbox),
  };
}

/**
 * Part of the write that posts a message: lets in whom the writer wants to, or always wanted to. Answers whom the message
 * tags, and who of them was let in.
 */
export function tagUnderTicket(
  member: Member,
  conversation: Discussion,
  tagged: readonly NamedPerson[],
  choices: readonly AccessChoice[],
): { mentions: readonly NamedPerson[]; letIn: NamedPerson[] } {
  const { ticket } = conversation;
  const { outside, mailbox, canGiveTicket, canGiveMailbox } = mentionAccessIn(member, conversation);
  if (!ticket || !mailbox) return { mentions: tagged, letIn: [] };
  const dropped = new Set<NamedPerson>();
  const letIn: NamedPerson[] = [];
  for (const person of tagged) {
    const { membershipId } = person;
    const outsider = outside.find((one) => one.membershipId === membershipId);
    if (!outsider) continue;
    const chosen = choices.find((one) => one.membershipId === membershipId);
    const choice = chosen?.choice ?? outsider.remembered;
    if (chosen?.remember && chosen.choice !== 'mailbox') {
      rememberChoice(member, { mailboxId: mailbox.id, membershipId, choice: chosen.choice });
    }
    if (choice === 'untag') dropped.add(person);
    if (choice === 'ticket' && canGiveTicket) letIntoTicket(member, ticket.id, membershipId);
    else if (choice === 'mailbox' && canGiveMailbox) letIntoMailbox(mailbox.id, membershipId);
    else continue;
    letIn.push(person);
  }
  return { mentions: tagged.filter((person) => !dropped.has(person)), letIn };
}

/** Part of a write. */
export function rememberChoice(
  { membershipId, organizationId }: Member,
  { mailboxId, membershipId: taggedId, choice }: MentionMemory,
): void {
  run(
    sql`insert into mentionRules (membershipId, mailboxId, taggedId, organizationId, choice)
        values (${membershipId}, ${mailboxId}, ${taggedId}, ${organizationId}, ${choice})
        on conflict do update set choice = excluded.choice`,
  );
}
