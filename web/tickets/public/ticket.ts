/** A ticket as its own page reads it, for features that show what can be done on it. */
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ticketQuery } from '../queries.ts';
import { draftStore } from '../reply/unsent-reply.ts';

export { applyTicket, changeTicket, useTicket } from '../queries.ts';

/** Whether the person has begun to change the team's draft and not saved that yet. */
export const isChangingDraft = (writerId: string | undefined, ticketId: string, draftId: string): boolean =>
  draftStore(writerId, ticketId, draftId).get().isOpen;

/** Of a ticket that the page has read. */
export const knownTicketNumber = (ticketId: string): number | undefined =>
  appQueryCache.getQueryData(ticketQuery(ticketId).queryKey)?.number;
