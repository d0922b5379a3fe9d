/*
 * Lays a person's edit of a proposed action over its stored payload and returns the result without
 * saving it. An edit can change only what the payload has already, and one that changes nothing is
 * refused.
 */
import { Refusal } from '#server/core/refusal.ts';
import type { ActionCards } from '#shared/records/sibbo.ts';
import { type ActionEdit, type ActionKind, NOTHING_TO_CHANGE } from '#shared/rules/sibbo-actions.ts';

type Payload = {
  at?: string;
  start?: string;
  message?: string | null;
  reply?: { body: string } | null;
  ticketIds?: string[];
};

/** The payload as the person left it, for its rule to check; null where they want nothing of it. */
export function editedPayload(
  row: { kind: ActionKind; payload: string; card: string },
  edit: ActionEdit,
): object | null {
  const payload = JSON.parse(row.payload) as Payload;
  const { at, message, dropTicketIds, ...fields } = edit;
  // Fields unknown to this payload are passed over in silence, not refused, as long as something
  // else in the edit fits.
  const own = Object.entries(fields).filter(([field]) => field in payload);
  const changed: Payload = { ...payload, ...Object.fromEntries(own) };
  let isChanged = own.length > 0;
  const set = (change: Payload) => {
    isChanged = true;
    Object.assign(changed, change);
  };
  if (at !== undefined && 'at' in payload) set({ at });
  // The edit has one name for the time, whereas payloads call it at or start.
  if (at !== undefined && 'start' in payload) set({ start: at });
  if (message !== undefined && 'message' in payload) set({ message });
  // Without a reply in the payload there is none to rewrite, so a message alone does not create
  // one.
  if (message !== undefined && payload.reply) set({ reply: { ...payload.reply, body: message } });
  if (dropTicketIds && row.kind === 'ticket.update') {
    // Those on the card: others are gone by now.
    const { tickets } = JSON.parse(row.card) as ActionCards['ticket.update'];
    set({ ticketIds: tickets.flatMap(({ id }) => (dropTicketIds.includes(id) ? [] : id)) });
  }
  // What counts is that a field was given, not that its value differs: sending the same text again
  // is accepted.
  if (!isChanged) throw new Refusal(422, 'invalid', NOTHING_TO_CHANGE);
  return changed.ticketIds?.length === 0 ? null : changed;
}
