/** Where in the app something is found: the pages, the server's notifications and the desktop app lead there. */
import type { Conversation } from '../records/chat.ts';
import type { NotificationItem } from '../records/notifications.ts';

/** A ticket's discussion stands on the ticket's page. `threadId`: with the thread of that message open. */
export function conversationPath(
  { id, kind, ticket }: Pick<Conversation, 'id' | 'kind' | 'ticket'>,
  threadId?: string,
): string {
  if (kind === 'ticket' && ticket) return `/app/tickets/${ticket.id}#discussion`;
  return `/app/chat/${id}${threadId ? `?thread=${threadId}` : ''}`;
}

/** What names the organization in an address. */
export const ORGANIZATION_IN_ADDRESS = 'organization';

/** For a new page: it opens the path there, whichever organization is at work by then. */
export function pathIn(organizationId: string, path: string): string {
  const [, address = '', hash = ''] = /^([^#]*)(.*)$/s.exec(path) ?? [];
  const sign = address.includes('?') ? '&' : '?';
  return `${address}${sign}${ORGANIZATION_IN_ADDRESS}=${organizationId}${hash}`;
}

type NotificationPlace = Pick<NotificationItem, 'kind' | 'threadId' | 'offer' | 'checkin' | 'meeting'> & {
  ticket: { id: string } | null;
  mailbox?: object;
  conversation: Pick<Conversation, 'id' | 'kind' | 'ticket'> | null;
  message: { id: string } | null;
};

/** What a notification opens, if anything. */
export function notificationTarget(item: NotificationPlace): string | null {
  const { kind, ticket, offer, checkin, meeting, mailbox, conversation, message, threadId } = item;
  if (ticket) return `/app/tickets/${ticket.id}`;
  if (offer) return '/app/ketto-ai?open=routing';
  if (checkin) return '/app/ketto-ai?view=decide&open=checkin';
  if (meeting) return `/app?sibbo-meeting=${meeting.id}`;
  if (mailbox) return '/app/mailboxes';
  if (kind === 'drafts_ready') return '/app/inbox?view=drafts';
  if (!conversation || !message) return null;
  if (conversation.kind === 'ticket' || threadId)
    return conversationPath(conversation, threadId ?? undefined);
  return `${conversationPath(conversation)}#msg-${message.id}`;
}
