import type { TicketStatus } from '../vocabulary/tickets.ts';
import type { PlacedMessage } from './chat.ts';
import type { NotificationLine } from './notifications.ts';
import type { NamedPerson } from './people.ts';
import type { TicketLine } from './tickets.ts';

/** GET /my-work: what waits for the person, each list in the order in which it is shown. */
export type MyWork = {
  /** They are with the person and need a reply. */
  tickets: WaitingTicket[];
  /** All that are unread, and the latest of the others. */
  notifications: NotificationLine[];
  /** Direct and group conversations with unread messages. */
  direct: { id: string; title: string; lastMessageAt: string | null; unread: number }[];
  saved: PlacedMessage[];
  /** What the person did with tickets today, as their organization counts days. */
  recent: DayAction[];
};

/** `waitingSince`: when the customer wrote what nobody has answered yet. */
export type WaitingTicket = TicketLine & { waitingSince: string | null };

export type DayAction = {
  ticket: { id: string; number: number; subject: string };
  at: string;
  kind: string;
  /** Who was given the ticket. */
  to: NamedPerson | null;
  /** What the ticket became. */
  status: TicketStatus | null;
};
