/** The one reply draft that a ticket can have, for the whole team. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, run, type Sql, sql, update } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import type { DraftMaker, TicketDraft } from '#shared/records/messages.ts';
import type { ReplyDraft } from '#shared/rules/tickets.ts';
import { seenRow, wroteAfter } from '../messages/messages.ts';
import { tellOfTicket } from '../ticket/changes.ts';
import { type Doer, recordTicketEvent } from '../ticket/events.ts';

type Row = {
  id: string;
  text: string;
  madeBy: DraftMaker;
  edited: number;
  updatedBy: string | null;
  updatedAt: string;
  outdated: number;
  confident: number;
  clientRecords: number;
  savedReply: string | null;
  checks: string;
  noReply: number;
};

/**
 * Drafts that wait to be checked. One that was sent stays for as long as its reply waits, so that Undo brings it back;
 * until then nobody has to look at it.
 */
export const waitingDrafts = (organizationId: string): Sql => sql`(select * from ticketDrafts
    where organizationId = ${organizationId}
      and not exists (select 1 from ticketHolds where draftId = ticketDrafts.id))`;

export function draftOf(ticketId: string): TicketDraft | null {
  const row = get<Row>(
    sql`select ticketDrafts.*, displayName as updatedBy,
          exists (select 1 from ticketMessages where ticketMessages.ticketId = ticketDrafts.ticketId
            and ${wroteAfter(sql`seenRow`)}) as outdated
        from ticketDrafts
          left join memberships on memberships.id = updatedById left join users on users.id = userId
        where ticketId = ${ticketId}`,
  );
  if (!row) return null;
  return {
    id: row.id,
    text: row.text,
    madeBy: row.madeBy,
    edited: row.edited === 1,
    updatedBy: row.updatedBy === null ? null : { name: row.updatedBy },
    updatedAt: row.updatedAt,
    outdated: row.outdated === 1,
    confident: row.confident === 1,
    clientRecords: row.clientRecords === 1,
    savedReply: row.savedReply,
    checks: JSON.parse(row.checks) as string[],
    noReply: row.noReply === 1,
  };
}

/** Part of a write. What somebody else wrote meanwhile is not written over: the writer has to have seen it. */
export function saveDraft(
  ticketId: string,
  organizationId: string,
  { text, seen, newestMessageId }: ReplyDraft,
  by: Doer,
): void {
  const same = draftOf(ticketId);
  // The answer to a first attempt was lost.
  if (same?.text === text && !same.noReply && same.updatedAt !== seen) return;
  const old = needSeen(ticketId, seen);
  const updated = {
    text,
    updatedById: by.actorId,
    updatedAt: now(),
    seenRow: seenRow(ticketId, newestMessageId),
  };
  if (old && !old.noReply) {
    update('ticketDrafts', { ...updated, edited: old.madeBy === 'ketto_ai' }, sql`id = ${old.id}`);
    tellOfTicket(ticketId);
    return;
  }
  // Somebody answers after all.
  if (old) run(sql`delete from ticketDrafts where id = ${old.id}`);
  insert('ticketDrafts', { id: randomUUID(), ticketId, organizationId, madeBy: 'person', ...updated });
  recordTicketEvent(ticketId, { kind: 'draft', detail: { action: 'written' } }, by);
}

/**
 * What somebody wrote or changed is not written over, unless they say so, nor what somebody else than `membershipId` had written by
 * their own instructions.
 */
export function needNoDraftInTheWay(ticketId: string, replace: boolean, membershipId: string | null): void {
  const draft = needSeen(ticketId);
  if (!draft || replace) return;
  const isOthers = get(
    sql`select 1 from ticketDrafts where id = ${draft.id} and instructedById is not null and instructedById is not ${membershipId}`,
  );
  if (draft.madeBy === 'ketto_ai' && !draft.edited && !isOthers) return;
  throw new Refusal(409, 'draft', 'This ticket already has a draft someone wrote or changed.');
}

/** `seenRow`: the ticket's newest message when the AI read it. */
export type AiDraft = Pick<
  TicketDraft,
  'text' | 'noReply' | 'confident' | 'clientRecords' | 'savedReply' | 'checks'
> & {
  seenRow: number | null;
  /** Who said what it should say. */
  instructedById?: string | null;
};

/**
 * Part of a write: takes the place of the draft that is there. Without somebody who asked for it, it came by itself: then it is the
 * same draft in newer words, so that whoever is changing it just now goes on and is told.
 */
export function putAiDraft(
  ticketId: string,
  { checks, instructedById = null, ...draft }: AiDraft,
  by: Doer,
): string {
  const ticket = get<{ organizationId: string }>(
    sql`select organizationId from tickets where id = ${ticketId}`,
  );
  if (!ticket) throw notFound('This ticket is not here any more.');
  const before = get<{ id: string }>(sql`select id from ticketDrafts where ticketId = ${ticketId}`);
  run(sql`delete from ticketDrafts where ticketId = ${ticketId}`);
  const id = (!by.actorId && before?.id) || randomUUID();
  const made = { id, ticketId, ...ticket, madeBy: 'ketto_ai', updatedAt: now() };
  insert('ticketDrafts', { ...made, ...draft, instructedById, checks: JSON.stringify(checks) });
  const how = by.actorId ? {} : { how: 'automatic' as const };
  recordTicketEvent(ticketId, { kind: 'draft', detail: { action: 'drafted', ...how } }, by);
  return id;
}

/** Part of a write. */
export function dropDraft(ticketId: string, by: Doer): void {
  const draft = needSeen(ticketId);
  if (draft) finishDraft(draft.id, 'dropped', by);
}

/**
 * Part of a write: drops what Halvo Qimo wrote, unless somebody changed it or it is on its way. Answers what it dropped, for
 * `putAiDraft` to bring back.
 */
export function dropUntouchedDraft(id: string, by: Doer): AiDraft | null {
  const draft = get<Row & Pick<AiDraft, 'seenRow' | 'instructedById'>>(
    sql`select * from ticketDrafts where id = ${id} and madeBy = 'ketto_ai' and not edited
          and not exists (select 1 from ticketHolds where draftId = ticketDrafts.id)`,
  );
  if (!draft) return null;
  finishDraft(id, 'dropped', by);
  const {
    text,
    savedReply,
    seenRow: read,
    noReply,
    confident,
    clientRecords,
    checks,
    instructedById,
  } = draft;
  return {
    text,
    instructedById: instructedById ?? null,
    savedReply,
    seenRow: read,
    noReply: noReply === 1,
    confident: confident === 1,
    clientRecords: clientRecords === 1,
    checks: JSON.parse(checks) as string[],
  };
}

/** The draft, for somebody who is about to send it as they read it. */
export function draftToSend(ticketId: string, seen?: string): TicketDraft {
  const draft = needSeen(ticketId, seen);
  if (!draft || draft.noReply) throw notFound('This draft is not here any more.');
  return draft;
}

/** Part of a write: its reply has gone, or nobody wants it. */
export function finishDraft(id: string, action: 'sent' | 'dropped', by: Doer): void {
  const draft = get<{ ticketId: string; madeBy: DraftMaker }>(
    sql`select ticketId, madeBy from ticketDrafts where id = ${id}`,
  );
  if (!draft) return;
  run(sql`delete from ticketDrafts where id = ${id}`);
  const whose = draft.madeBy === 'ketto_ai' && { by: draft.madeBy };
  recordTicketEvent(draft.ticketId, { kind: 'draft', detail: { action, ...whose } }, by);
}

/** `seen`: when the draft that the person read was changed last, null when there was none. */
function needSeen(ticketId: string, seen?: string | null): TicketDraft | null {
  const draft = draftOf(ticketId);
  if (!draft) return null;
  if (get(sql`select 1 from ticketHolds where draftId = ${draft.id}`)) {
    throw conflict('This draft is on its way to the customer. Undo it first.');
  }
  const known = draft.noReply ? null : draft.updatedAt;
  if (seen === undefined || seen === known) return draft;
  const who = draft.updatedBy?.name ?? 'Somebody';
  throw conflict(
    `${who} changed the draft of this ticket meanwhile. Read it first; your text is still here.`,
  );
}

const conflict = (message: string) => new Refusal(409, 'changed', message);
