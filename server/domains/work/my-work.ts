/**
 * The person's start page. Open pages read it again with each message and ticket that concerns them, so nothing in it may grow
 * with what the company has.
 */
import type { Member } from '#server/core/accounts.ts';
import { startOfTodayIn } from '#server/core/days.ts';
import { savedMessages, unreadDirect } from '#server/domains/chat/public/message-lines.ts';
import { notificationLines } from '#server/domains/notifications/public/lines.ts';
import { actionsSince, ticketsWaitingFor } from '#server/domains/tickets/public/ticket-lines.ts';
import type { MyWork } from '#shared/records/my-work.ts';

/** `zone`: by whose clocks it is today. */
export function myWorkOf(member: Member, zone: string): MyWork {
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
    recent: actionsSince(member, startOfTodayIn(zone)),
  };
}
