/**
 * The person's start page. Open pages read it again with each message and ticket that concerns them, so nothing in it may grow
 * with what the company has.
 */
import type { Member } from '#server/core/accounts.ts';
import { savedMessages, unreadDirect } from '#server/domains/chat/public/message-lines.ts';
import { notificationLines } from '#server/domains/notifications/public/lines.ts';
import { startOfToday } from '#server/domains/settings/public/vavado-settings.ts';
import { actionsSince, ticketsWaitingFor } from '#server/domains/tickets/public/ticket-lines.ts';
import type { MyWork } from '#shared/records/my-work.ts';

export function myWorkOf(member: Member): MyWork {
  const today = startOfToday(member.organizationId);
  return {
    tickets: ticketsWaitingFor(member),
    notifications: notificationLines(member),
    direct: unreadDirect(member).map(({ id, title, lastMessageAt, unread }) => ({
      id,
      title,
      lastMessageAt,
      unread,
    })),
    saved: savedMessages(member),
    recent: actionsSince(member, today),
  };
}
