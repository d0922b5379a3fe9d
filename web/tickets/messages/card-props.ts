import type { TicketMessage } from '#shared/records/messages.ts';

/** What the card of a message and its parts are given. */
export type CardProps = {
  message: TicketMessage;
  ticketId: string;
  /** Whether the person may answer the customer. */
  mayReply: boolean;
};
