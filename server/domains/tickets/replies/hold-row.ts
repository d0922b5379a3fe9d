import type { AfterSending } from '#shared/vocabulary/tickets.ts';

/** A reply that waits, as the table `ticketHolds` has it. */
export type HoldRow = {
  id: string;
  organizationId: string;
  ticketId: string;
  scheduled: number;
  sendAt: string;
  to: string;
  /** Addresses and ids of files, as JSON. */
  cc: string;
  bcc: string;
  fileIds: string;
  text: string;
  signature: string | null;
  signatureHtml: string | null;
  then: AfterSending;
  authorId: string | null;
  draftId: string | null;
  clientKey: string | null;
  at: string;
  /** The ticket's newest message as its writer had read it. */
  seenRow: number | null;
  /** Where the ticket stands has nothing to do with it. */
  keepsStatus: number;
  /** The message that it became, until a mail server has taken that; null while it waits. */
  messageId: string | null;
};
