/** What a device gets of a piece of news: what kind it is and where it leads, never what people wrote. */
import { ts } from '#shared/i18n-server/ts.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import { toneForKind } from '#shared/vocabulary/notifications.ts';
import { notificationTarget } from '#shared/vocabulary/paths.ts';
import { type ReportProduct, reportProducts } from '#shared/vocabulary/products.ts';
import type { Kind, Reader } from '../settings.ts';

export type PushedTo = { membershipId: string; kind: Kind };

export type Subject = Omit<Parameters<typeof notificationTarget>[0], 'kind' | 'ticket'> & {
  organizationId: string;
  urgent: boolean;
  callId?: string | undefined;
  recordId?: string | undefined;
  ticket: { id: string; number: number; subject: string; product: ReportProduct | null } | null;
};

/** For kinds that have no words of their own yet. */
const GENERAL = 'New in Halvo Varno';

const TITLES: Readonly<Record<Kind, string>> = {
  mention: 'New mention',
  direct: 'New direct message',
  thread_reply: 'New reply in a thread you follow',
  ticket_discussion: 'New message in a ticket discussion',
  channel_message: 'New message in a channel',
  assigned: 'A ticket was assigned to you',
  new_ticket: 'New ticket',
  reminder: 'A reminder about a ticket',
  bounced: 'Your reply could not be delivered',
  live_chat: 'A visitor wrote in live chat',
  hot_lead: 'A hot lead on your website',
  checkin: 'Your weekly check-in is ready',
  suggestion: 'Halvo Qimo has a suggestion for you',
  drafts_ready: 'Halvo Qimo drafts are ready to send',
  mailbox_request: 'A mailbox needs your approval',
  mailbox_decided: 'About your mailbox',
  mailbox_full: 'About your mailbox',
  mailbox_failing: 'About your mailbox',
  approval: 'Approval needed',
  approval_update: 'About your request',
  product_report: 'New {product} report',
  product_message: 'A {product} customer wrote',
  game: GENERAL,
  sibbo_summary: 'Summary ready',
  sibbo_minutes: 'Sibbo minutes running low',
  call: 'Incoming call',
};

/** They say themselves what there is to say, and nothing of what was said. */
const OWN_LINES: Partial<Record<Kind, string>> = {
  sibbo_summary: 'Sibbo wrote up your meeting. Read it, change anything, and approve it before it is posted.',
  sibbo_minutes: 'You have used most of your Sibbo minutes this month.',
};

export function payloadFor(
  { settings, language, membershipId }: Reader,
  kind: Kind,
  notificationId: string,
  { organizationId, urgent, callId, recordId, ticket, conversation, message, threadId, ...subject }: Subject,
): PushPayload {
  const title = ts(language, TITLES[kind], { product: reportProducts[ticket?.product ?? 'quillmoor'] });
  const ownLine = OWN_LINES[kind];
  const place = conversation
    ? `chat-${threadId ?? conversation.id}`
    : `${kind}-${ticket?.id ?? membershipId}`;
  const item = {
    ...subject,
    ticket,
    conversation,
    message,
    threadId,
    ...(kind === 'suggestion' && { offer: {} }),
    ...(kind === 'checkin' && { checkin: { title: '' } }),
    ...(ownLine && recordId && { meeting: { id: recordId } }),
  };
  return {
    title: urgent ? ts(language, 'Urgent: {title}', { title }) : title,
    url: notificationTarget({ ...item, kind: kind === 'channel_message' ? 'mention' : kind }) ?? '/app',
    ...(ownLine && { body: ts(language, ownLine) }),
    preview: settings.preview,
    sound: settings.sound,
    tone: toneForKind(kind, settings),
    // What follows in the same place takes its place.
    tag: place,
    data: {
      kind,
      notificationId,
      orgId: organizationId,
      ...(message && { messageId: message.id }),
      ...(conversation && { conversationId: conversation.id }),
      ...(threadId && { threadId }),
      ...(ticket && { ticketId: ticket.id }),
      ...(callId && { callId }),
      ...(recordId && kind === 'checkin' && { checkinId: recordId }),
      ...(recordId && ownLine && { meetingId: recordId }),
    },
  };
}

/** What a phone shows until it has fetched the words itself, or when the person does not want to see them. */
export const generalLine = ({ language }: Reader): string => ts(language, 'Open Halvo Varno to read it.');

/** Which ticket it is about, for the person's own apps alone: they hear it from this server. */
export const wordsFor = ({ settings }: Reader, { ticket }: Subject): Pick<PushPayload, 'body'> =>
  ticket && settings.preview === 'full' ? { body: `#${ticket.number} ${ticket.subject}` } : {};
