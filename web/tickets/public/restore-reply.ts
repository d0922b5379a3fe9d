import { useNavigate } from 'react-router';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { finishUndo, isOpenUndo, undoingStore, undoneText } from '../reply/undoing.ts';
import { draftStore, replyStore, withDraftRestored, withRestored } from '../reply/unsent-reply.ts';

/** Puts a reply that was undone back into the box, or what was added to a draft back to that. */
export function useRestoreReply(ticket: Ticket): (hold: TicketHold) => void {
  const writer = useMe().me.membership?.id;
  return (hold) => restoreReply(writer, ticket, hold);
}

function restoreReply(writer: string | undefined, ticket: Ticket, hold: TicketHold): void {
  const undoing = undoingStore(writer, ticket.id);
  if (!isOpenUndo(undoing, hold)) return;
  if (hold.draftId === null) replyStore(writer, ticket.id).set((reply) => withRestored(reply, hold, ticket));
  else draftStore(writer, ticket.id, hold.draftId).set((draft) => withDraftRestored(draft, hold, ticket));
  finishUndo(undoing, hold);
}

/** The same from elsewhere. It leads to the words, unless the person has gone on to something else meanwhile. */
export function useRestoreFromElsewhere() {
  const writer = useMe().me.membership?.id;
  const toast = useToast();
  const navigate = useNavigate();
  return async (ticket: Ticket, hold: TicketHold, isStillHere: () => boolean): Promise<void> => {
    const path = `/app/tickets/${ticket.id}`;
    const isThere = location.pathname === path;
    if (!isThere && isStillHere()) {
      await navigate(path, { state: { restore: hold } });
      return;
    }
    restoreReply(writer, ticket, hold);
    if (isThere) return;
    const open = { label: translate('Open'), onClick: () => void navigate(path) };
    toast(undoneText(hold), 'ok', open, hold.id);
  };
}
