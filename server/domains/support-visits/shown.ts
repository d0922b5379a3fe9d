/** What the team shows to the visitor: one message, e-mail or file at a time, until the visit ends. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, type Sql, sql, update } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { ShownItem } from '#shared/rules/support-visits.ts';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { listedConversations } from './panes/conversations.ts';
import { recordEvent } from './record.ts';
import type { VisitRow } from './tables.ts';
import { needLive, tellOfVisit } from './visits.ts';

/** Nobody shows what they cannot read themselves, nor what the visitor has no list of. */
const needReadable: Record<ShownItemKind, (member: Member, id: string) => unknown> = {
  message: (member, id) =>
    get(
      sql`select 1 from messages join conversations on conversations.id = conversationId
          where messages.id = ${id} and deletedAt is null and messages.kind <> 'system'
            and ${readableMessages(member)} and ${listedConversations(member.organizationId)}`,
    ),
  email: (member, id) =>
    get(
      sql`select 1 from ticketMessages join tickets on tickets.id = ticketId
          where ticketMessages.id = ${id} and via = 'email' and ${visibleTickets(member)}`,
    ),
  file: (member, id) => readableFile(id, member),
};

export const shownHere = recordOf<{ kind: ShownItemKind; itemId: string }>(
  sql`supportShownItems`,
  ({ organizationId }, { visit }) => sql`organizationId = ${organizationId} and visitId = ${visit}`,
);

/** Part of a write. Shown twice it is shown once. */
export function show(member: Member, visit: VisitRow, { kind, id: itemId }: ShownItem): void {
  needLive(visit);
  if (!needReadable[kind](member, itemId)) throw notFound();
  if (get(sql`select 1 from supportShownItems where ${isShown(visit.id, kind)} and itemId = ${itemId}`))
    return;
  const { organizationId, id: visitId } = visit;
  const byId = member.membershipId;
  insert('supportShownItems', {
    id: randomUUID(),
    organizationId,
    visitId,
    kind,
    itemId,
    byId,
    shownAt: now(),
  });
  recordEvent(visit, { kind: 'shown', what: kind, byId });
  tellOfVisit(visit);
}

/**
 * Part of a write. Anyone on the team may take it back. The page may still know of an earlier time that it was shown: whoever is
 * told that it is not shown any more has to be right.
 */
export function stopShowing(
  { membershipId }: Member,
  visit: VisitRow,
  { kind, itemId }: { kind: ShownItemKind; itemId: string },
): void {
  const wasShown = update(
    'supportShownItems',
    { unshownAt: now() },
    sql`${isShown(visit.id, kind)} and itemId = ${itemId}`,
  );
  if (!wasShown) return;
  recordEvent(visit, { kind: 'unshown', what: kind, byId: membershipId });
  tellOfVisit(visit);
}

/** A condition on the table `supportShownItems`. */
const isShown = (visitId: string, kind: ShownItemKind): Sql =>
  sql`visitId = ${visitId} and kind = ${kind} and unshownAt is null`;

/** The ids of what is shown of one kind, for statements: `messages.id in ${shownIds(visit.id, 'message')}`. */
export const shownIds = (visitId: string, kind: ShownItemKind): Sql =>
  sql`(select itemId from supportShownItems where ${isShown(visitId, kind)})`;
