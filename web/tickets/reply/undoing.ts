/**
 * Replies that somebody takes back. Nobody can tell whether a reply still waits when the answer to that is lost, so its words
 * stay on the device until they are back in the box, and the server is asked again.
 */
import { useEffect, useEffectEvent } from 'react';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { ApiError } from '#web/foundation/api.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useMe } from '#web/foundation/me.tsx';
import type { Store } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket, undoHold } from '../queries.ts';

type Undoing = { holds: readonly TicketHold[] };
const NOTHING: Undoing = { holds: [] };

type UndoingStore = Store<Undoing>;

export const undoingStore = (writerId: string | undefined, ticketId: string): UndoingStore =>
  unsentStore(`undo.${writerId}.${ticketId}`, NOTHING);

export const useUndoingStore = (ticketId: string): UndoingStore =>
  undoingStore(useMe().me.membership?.id, ticketId);

/** The latest whose words are back. Another window may still offer to undo them, and they would come a second time. */
const finished = unsentStore('undone', { ids: [] as readonly string[] });
const MOST_FINISHED = 20;

/** Those whose answers this page waits for, or is just giving back. */
const underway = new Set<string>();

/** Whoever gets the answer gives the words back, and then calls `finishUndo`. */
export async function askUndo(store: UndoingStore, ticketId: string, hold: TicketHold): Promise<Ticket> {
  if (!finished.get().ids.includes(hold.id)) {
    store.set(({ holds }) => ({ holds: [...holds.filter(({ id }) => id !== hold.id), hold] }));
  }
  underway.add(hold.id);
  try {
    return await undoHold(ticketId, hold.id);
  } catch (error) {
    if (isTooLate(error)) finishUndo(store, hold);
    underway.delete(hold.id);
    throw error;
  }
}

export function finishUndo(store: UndoingStore, hold: TicketHold): void {
  underway.delete(hold.id);
  finished.set(({ ids }) => ({ ids: [...ids, hold.id].slice(-MOST_FINISHED) }));
  const holds = store.get().holds.filter(({ id }) => id !== hold.id);
  store.set(holds.length > 0 ? { holds } : NOTHING);
}

/** Not any more once another window has given the words back: it asks, too, while this one waits for its answer. */
export const isOpenUndo = (store: UndoingStore, { id }: TicketHold): boolean =>
  store.get().holds.some((hold) => hold.id === id);

/** The reply has left, or it is gone with its ticket. */
export const isTooLate = (error: unknown): boolean =>
  error instanceof ApiError && [403, 404, 409].includes(error.status);

/** Asks again for what was left without an answer, whenever there is news of the ticket. */
export function useOpenUndos(ticket: Ticket, giveBack: (hold: TicketHold) => void): void {
  const store = useUndoingStore(ticket.id);
  const toast = useToast();
  const finish = async (ticketId: string, hold: TicketHold) => {
    try {
      await applyTicket(await askUndo(store, ticketId, hold));
      giveBack(hold);
      toast(undoneText(hold), 'ok', undefined, hold.id);
    } catch (error) {
      if (isTooLate(error)) toast(translate('Too late: it was already sent'), 'error', undefined, hold.id);
    }
  };
  const look = useEffectEvent(({ id: ticketId }: Ticket) => {
    for (const hold of store.get().holds) if (!underway.has(hold.id)) void finish(ticketId, hold);
  });
  useEffect(() => look(ticket), [ticket]);
}

export const undoneText = ({ draftId }: TicketHold): string =>
  draftId === null
    ? translate('Not sent. Your email is back in the reply box.')
    : translate('Not sent. The draft is back.');
