/*
 * Answers whom a tag in a conversation would reach without their seeing its ticket, and lets
 * members list, set and forget the choices that they keep for such people. Kept choices are read
 * and changed only under the asking member's own membershipId. Setting one goes through
 * rememberChoice, which posting a message uses too, so a choice made here counts for the next tag
 * under a ticket of that mailbox.
 */
import { all, get, run, sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { MentionRule } from '#shared/records/chat.ts';
import { mentionMemoryRule } from '#shared/rules/conversations.ts';
import type { MentionChoice } from '#shared/vocabulary/chat.ts';
import { wholeConversation } from '../conversations/conversations.ts';
import { mentionAccessIn, rememberChoice } from './mention-access.ts';

type Row = {
  mailboxId: string;
  mailbox: string;
  membershipId: string;
  name: string;
  /**
   * Letting someone into a whole mailbox is never kept: tagUnderTicket skips remembering it even
   * when the writer asks for that.
   */
  choice: Exclude<MentionChoice, 'mailbox'>;
};

export const tagRoutes = [
  route(
    'GET',
    '/chat/conversations/:conversation/mention-access',
    { sees: { conversation: wholeConversation } },
    ({ member, conversation }) => mentionAccessIn(member, conversation),
  ),
  route('GET', '/me/mention-rules', {}, ({ member }) => ({
    data: all<Row>(
      sql`select mailboxId, mailboxes.name as mailbox, taggedId as membershipId, displayName as name, choice
          from mentionRules join mailboxes on mailboxes.id = mailboxId
            join members on members.id = taggedId join users on users.id = userId
          where mentionRules.membershipId = ${member.membershipId} order by mailbox, name`,
    ).map(
      ({ mailboxId, mailbox, membershipId, name, choice }): MentionRule => ({
        mailbox: { id: mailboxId, name: mailbox },
        person: { membershipId, name },
        choice,
      }),
    ),
  })),
  route('PUT', '/me/mention-rules', { can: 'everyone', body: mentionMemoryRule }, ({ member, body }) => {
    // The id comes from the request, while the row is stored under the writer's organization, so
    // the two are checked against each other first.
    needMembers(member.organizationId, [body.membershipId], 'membershipId');
    // The writer may have been let in to one ticket of a mailbox that they do not see.
    const isKnown = get(
      sql`select 1 from tickets where mailboxId = ${body.mailboxId} and ${visibleTickets(member)} limit 1`,
    );
    // An unknown mailbox and one in which the writer sees no ticket get the same answer, so it
    // does not give away which mailboxes exist.
    if (!isKnown) throw notFound('This mailbox is not here any more.');
    write(() => rememberChoice(member, body));
  }),
  route(
    'DELETE',
    '/me/mention-rules/:mailbox/:person',
    { can: 'everyone', sees: { mailbox: String, person: String } },
    ({ member, mailbox, person }) =>
      write(() => {
        // Forgetting the same choice twice finds no row the second time, and is answered as not
        // found.
        const isGone = run(
          sql`delete from mentionRules where membershipId = ${member.membershipId}
              and mailboxId = ${mailbox} and taggedId = ${person}`,
        );
        if (!isGone) throw notFound('This choice is not here any more.');
      }),
  ),
];
