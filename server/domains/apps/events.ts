/** Outgoing webhooks: what an app hears of, as long as it wants to. */

import { all, get, type Sql, sql } from '#server/core/database.ts';
import type { Endings, MessageNews, TicketNews } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { type Outgoing, outgoingKind, sendOut } from '#server/core/outgoing.ts';
import { postOutside } from '#server/core/outside.ts';
import { paced } from '#server/core/paced.ts';
import { everyoneWho } from '#server/domains/people/public/members.ts';
import type { TicketHappening } from '#shared/records/ticket-events.ts';
import type { WebhookEvent } from '#shared/vocabulary/apps.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { approvalData, messageData, ticketData } from './event-data.ts';
import { receiverFor } from './receiver.ts';

/** What an event tells of. The rest is read when it is sent. */
export type SentEvent = { event: WebhookEvent } & (
  | { messageId: string }
  | { ticketId: string; change: TicketHappening; actorId: string | null }
  | { approvalId: string }
);

export const DELIVERIES_KEPT = 20;
const PATIENCE_MS = 10_000;
const RETRY_MINUTES = [1, 5, 30, 120, 480];
const TOLD_APART_MS = 2000;

const tellPaced = paced(TOLD_APART_MS);

const appEvents = outgoingKind<SentEvent>('app-event', {
  send,
  retryAfter: (tries) => {
    const minutes = RETRY_MINUTES[tries - 1];
    return minutes && minutes * MINUTE_MS;
  },
  keeps: DELIVERIES_KEPT,
  tell: (organizationId) =>
    tellPaced(organizationId, () =>
      emit({ membershipIds: everyoneWho('varno.manage', organizationId) }, { type: 'deliveries' }),
    ),
});

async function send({
  id,
  receiverId,
  organizationId,
  at,
  data: sent,
}: Outgoing<SentEvent>): Promise<number | undefined> {
  const app = receiverFor(receiverId);
  const data = hears(receiverId, sent) ? dataOf(sent) : undefined;
  if (!app?.eventsUrl || !data) return undefined;
  const body = JSON.stringify({ id, event: sent.event, at, organizationId, data });
  return postOutside(app.eventsUrl, app.sign(id, body), body, PATIENCE_MS);
}

/** A condition on the table `apps`. */
const chose = (event: WebhookEvent): Sql =>
  sql`exists (select 1 from json_each(events) where value = ${event})`;

/** While an event waited for its next try, somebody may have taken it or its channel from the app. */
const hears = (appId: string, sent: SentEvent): boolean =>
  get(sql`select 1 from apps where id = ${appId} and ${chose(sent.event)}`) !== undefined &&
  (!('messageId' in sent) ||
    get(
      sql`select 1 from messages join appChannels using (conversationId)
          where messages.id = ${sent.messageId} and appId = ${appId}`,
    ) !== undefined);

/** Nothing, when it is gone or closed to others since. */
function dataOf(sent: SentEvent): object | undefined {
  if ('messageId' in sent) return messageData(sent.messageId);
  if ('approvalId' in sent) return approvalData(sent.approvalId);
  return ticketData(sent.ticketId, sent.change, sent.actorId);
}

const appsHearing = (organizationId: string, event: WebhookEvent): { id: string }[] =>
  all(
    sql`select id from apps
        where organizationId = ${organizationId} and eventsUrl is not null and ${chose(event)}`,
  );

function tell(organizationId: string, sent: SentEvent, apps = appsHearing(organizationId, sent.event)): void {
  for (const { id } of apps) sendOut(appEvents, { organizationId, receiverId: id, data: sent });
}

/** Part of a write. An app does not hear of its own messages: one that answers what it hears would never stop. */
export function tellAppsOfMessage({
  id: messageId,
  organizationId,
  conversationId,
  appId,
}: MessageNews): void {
  const event = 'message.created';
  const apps = appsHearing(organizationId, event).filter(
    ({ id }) =>
      id !== appId &&
      get(sql`select 1 from appChannels where appId = ${id} and conversationId = ${conversationId}`),
  );
  tell(organizationId, { event, messageId }, apps);
}

/** Whether apps hear of it when it happens to a ticket that is there already. */
const CHANGES: Readonly<Record<TicketHappening['kind'], boolean>> = {
  status: true,
  reopened: true,
  assigned: true,
  priority: true,
  category: true,
  filed: true,
  deleted: true,
  restored: true,
  created: false,
  rule: false,
  client: false,
  recalled: false,
  snooze: false,
  acknowledged: false,
  draft: false,
};

/** Part of a write. */
export function tellAppsOfTicket({ organizationId, ticketId, actorId, kind, detail }: TicketNews): void {
  const change = { kind, detail } as TicketHappening;
  if (kind === 'created') tell(organizationId, { event: 'ticket.created', ticketId, change, actorId });
  else if (CHANGES[kind]) tell(organizationId, { event: 'ticket.updated', ticketId, change, actorId });
}

/** Part of a write. */
export const tellAppsOfApproval = ({ organizationId, approvalId }: Endings['approval']): void =>
  tell(organizationId, { event: 'approval.decided', approvalId });
