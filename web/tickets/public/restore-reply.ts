import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { finishUndo, useUndoingStore } from '../reply/undoing.ts';
import { useDraftStores, useReplyStore, withDraftRestored, withRestored } from '../reply/unsent-reply.ts';

/** Puts a reply that was undone back into the box, or what was added to a draft back to that. */
export function useRestoreReply(ticket: Ticket): (hold: TicketHold) => void {
  const store = useReplyStore(ticket.id);
  const draftStore = useDraftStores(ticket.id);
  const undoing = useUndoingStore(ticket.id);
  return (hold) => {
    if (hold.draftId === null) store.set((reply) => withRestored(reply, hold, ticket));
    else draftStore(hold.draftId).set((draft) => withDraftRestored(draft, hold, ticket));
    finishUndo(undoing, hold);
  };
}
