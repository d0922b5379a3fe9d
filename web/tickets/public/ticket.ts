/** A ticket as its own page reads it, for features that show what can be done on it. */
import { draftStore } from '../reply/unsent-reply.ts';

export { applyTicket, changeTicket, useTicket } from '../queries.ts';

/** Whether the person has begun to change the team's draft and not saved that yet. */
export const isChangingDraft = (writerId: string | undefined, ticketId: string, draftId: string): boolean =>
  draftStore(writerId, ticketId, draftId).get().isOpen;
