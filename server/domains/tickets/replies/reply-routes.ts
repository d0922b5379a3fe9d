/** How people answer customers, at once or with a draft that the whole team sees. */
import { route } from '#server/core/routes.ts';
import { replyDraftRule, replyRule, sendDraftRule } from '#shared/rules/tickets.ts';
import { visibleTicket } from '../public/access.ts';
import { changed } from '../ticket/edit-routes.ts';
import { draftToSend, dropDraft, saveDraft } from './drafts.ts';
import { sendOnce } from './once.ts';
import { sendReply } from './replies.ts';

/**
 * Shared by all routes here: the member needs this right, and `:ticket` is looked up through
 * `visibleTicket` before the handler gets it.
 */
const onTicket = { can: 'ticket.work', sees: { ticket: visibleTicket } } as const;

/**
 * Both routes that send pass `sendReply` to `sendOnce` as a callback, within `changed`. Calling it
 * directly would go round the guard against sending twice.
 */
export const replyRoutes = [
  route(
    'POST',
    '/tickets/:ticket/messages',
    { ...onTicket, key: 'write', body: replyRule },
    ({ member, ticket, body }) =>
      changed(member, ticket.id, () =>
        sendOnce(member, ticket.id, body, () => sendReply(member, ticket.id, body)),
      ),
  ),
  route('PUT', '/tickets/:ticket/draft', { ...onTicket, body: replyDraftRule }, ({ member, ticket, body }) =>
    changed(member, ticket.id, (by) => saveDraft(ticket.id, member.organizationId, body, by)),
  ),
  route(
    'POST',
    '/tickets/:ticket/draft/send',
    { ...onTicket, body: sendDraftRule },
    ({ member, ticket, body }) =>
      changed(member, ticket.id, () =>
        sendOnce(member, ticket.id, body, () => {
          // The words come from the saved draft, and `text` stands after the spread so that
          // nothing in the body replaces them. `draftId` ties the reply to its draft, which undo
          // needs to give it back.
          const { id: draftId, text } = draftToSend(ticket.id, body.seen);
          sendReply(member, ticket.id, { ...body, text, draftId });
        }),
      ),
  ),
  route('POST', '/tickets/:ticket/draft/drop', onTicket, ({ member, ticket }) =>
    changed(member, ticket.id, (by) => dropDraft(ticket.id, by)),
  ),
];
