/** What the person changes on a card before they press it, or puts away. */
import type { Member } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { ActionCards, SibboAction } from '#shared/records/sibbo.ts';
import { applyRule } from '#shared/rules/form.ts';
import {
  type ActionEdit,
  type ActionKind,
  NOTHING_TO_CHANGE,
  type Proposed,
  proposalRule,
} from '#shared/rules/sibbo-actions.ts';
import { drawCard, failureOf, findFor, nothingFound } from './doors.ts';
import { actionFor, asAction, change, needProposed, ownAction } from './stored.ts';

export async function editAction(member: Member, id: string, edit: ActionEdit): Promise<SibboAction> {
  const row = ownAction(id, member);
  // The last ticket was left out already, and the answer was lost.
  if (row.status === 'expired' && edit.dropTicketIds) return asAction(row);
  needProposed(row);
  const payload = editedPayload(row, edit);
  const changed = payload && checkedPayload(row.kind, payload);
  const earlier: unknown = JSON.parse(row.seen);
  const found = changed ? await findFor(member, changed, earlier) : nothingFound;
  const edited = write(() => {
    const current = ownAction(id, member);
    needProposed(current);
    // In another window, meanwhile: what was changed there stays.
    if (current.payload !== row.payload) return undefined;
    // All of its tickets were left out.
    if (!changed) {
      change(member, id, { status: 'expired', failure: 'dismissed' });
      return actionFor(member, id);
    }
    try {
      change(member, id, drawCard(member, changed, { since: row.since, earlier, found }));
    } catch (error) {
      // Nothing is left of it but what is gone.
      if (!edit.dropTicketIds || failureOf(error) !== 'gone') throw error;
      change(member, id, { status: 'expired', failure: 'gone' });
    }
    return actionFor(member, id);
  });
  return edited ?? editAction(member, id, edit);
}

function checkedPayload(kind: ActionKind, payload: object): Proposed {
  const checked = applyRule(proposalRule, { ref: 'p1', kind, payload });
  if (checked.ok) return checked.value;
  const [failure] = checked.failures;
  throw new Refusal(422, 'invalid', failure?.message ?? NOTHING_TO_CHANGE);
}

export function dismissAction(member: Member, id: string): void {
  write(() => {
    const row = ownAction(id, member);
    if (row.status === 'expired') return;
    needProposed(row);
    change(member, id, { status: 'expired', failure: 'dismissed' });
  });
}

type Payload = {
  at?: string;
  start?: string;
  message?: string | null;
  reply?: { body: string } | null;
  ticketIds?: string[];
};

/** The payload as the person left it, for its rule to check; null where they want nothing of it. */
function editedPayload(
  row: { kind: ActionKind; payload: string; card: string },
  edit: ActionEdit,
): object | null {
  const payload = JSON.parse(row.payload) as Payload;
  const { at, message, dropTicketIds, ...fields } = edit;
  const own = Object.entries(fields).filter(([field]) => field in payload);
  const changed: Payload = { ...payload, ...Object.fromEntries(own) };
  let isChanged = own.length > 0;
  const set = (change: Payload) => {
    isChanged = true;
    Object.assign(changed, change);
  };
  if (at !== undefined && 'at' in payload) set({ at });
  if (at !== undefined && 'start' in payload) set({ start: at });
  if (message !== undefined && 'message' in payload) set({ message });
  if (message !== undefined && payload.reply) set({ reply: { ...payload.reply, body: message } });
  if (dropTicketIds && row.kind === 'ticket.update') {
    // Those on the card: others are gone by now.
    const { tickets } = JSON.parse(row.card) as ActionCards['ticket.update'];
    set({ ticketIds: tickets.flatMap(({ id }) => (dropTicketIds.includes(id) ? [] : id)) });
  }
  if (!isChanged) throw new Refusal(422, 'invalid', NOTHING_TO_CHANGE);
  return changed.ticketIds?.length === 0 ? null : changed;
}
