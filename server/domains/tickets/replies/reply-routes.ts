/** How people answer customers, at once or with a draft that the whole team sees. */
import { route } from '#server/core/routes.ts';
import { replyDraftRule, replyRule, sendDraftRule } from '#shared/rules/tickets.ts';
import { changed } from '../ticket/edit-routes.ts';
import { draftToSend, dropDraft, saveDraft } from './drafts.ts';
import { sendReply, wasSent } from './replies.ts';

const can = 'ticket.work';

export const replyRoutes = [
  route('POST', '/tickets/:id/messages', { can, body: replyRule }, ({ member, path, body }) =>
    changed(member, path.id, () => sendReply(member, path.id, body)),
  ),
  route('PUT', '/tickets/:id/draft', { can, body: replyDraftRule }, ({ member, path, body }) =>
    changed(member, path.id, (by) => saveDraft(path.id, member.organizationId, body, by)),
  ),
  route('POST', '/tickets/:id/draft/send', { can, body: sendDraftRule }, ({ member, path, body }) =>
    changed(member, path.id, () => {
      if (wasSent(member, path.id, body.clientKey)) return;
      const { id: draftId, text } = draftToSend(path.id, body.seen);
      sendReply(member, path.id, { ...body, text, draftId });
    }),
  ),
  route('POST', '/tickets/:id/draft/drop', { can }, ({ member, path }) =>
    changed(member, path.id, (by) => dropDraft(path.id, by)),
  ),
];
