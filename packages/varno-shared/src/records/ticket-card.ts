import type { Priority, TicketStatus } from '../vocabulary/tickets.ts';

/** A ticket that was shared into a conversation. It tells how the ticket stands now. */
export type TicketCard =
  /** The reader may not see it, only that there is one. */
  | { visible: false }
  | {
      visible: true;
      id: string;
      number: number;
      subject: string;
      status: TicketStatus;
      priority: Priority;
      assignee: { name: string } | null;
      internal: boolean;
      /** The customer's name or address. */
      customer: string | null;
      discussion: { replies: number };
    };

/** The ticket that somebody made from a message. Only those who see the ticket are told. */
export type CreatedTicket = { id: string; number: number };

declare module './chat.ts' {
  interface MessageCards {
    ticket: TicketCard;
    createdTicket: CreatedTicket;
  }
}
