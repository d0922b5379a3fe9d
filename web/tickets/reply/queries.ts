/** What answering a customer asks of the server. Whatever changes a ticket answers the whole ticket. */
import type { Ticket } from '#shared/records/tickets.ts';
import type { Reply, ReplyDraft, SendDraft } from '#shared/rules/tickets.ts';
import { apiRequest } from '#web/foundation/api.ts';

export const sendReply = (ticketId: string, reply: Omit<Reply, 'kind'>) =>
  apiRequest<Ticket>('POST', `/tickets/${ticketId}/messages`, { kind: 'reply', ...reply });

export const saveDraft = (ticketId: string, draft: ReplyDraft) =>
  apiRequest<Ticket>('PUT', `/tickets/${ticketId}/draft`, draft);
export const sendDraft = (ticketId: string, sending: SendDraft) =>
  apiRequest<Ticket>('POST', `/tickets/${ticketId}/draft/send`, sending);
export const dropDraft = (ticketId: string) => apiRequest<Ticket>('POST', `/tickets/${ticketId}/draft/drop`);

/** Tells that a saved reply was put to use. Nobody waits for it. */
export function tellReplyUsed(list: 'my-replies' | 'saved-replies', id: string): void {
  apiRequest('POST', `/${list}/${id}/used`).catch(() => {});
}
