import type { ChatGif, MessageQuote } from '#shared/records/chat.ts';
import type { CrmShare } from '#shared/records/crm.ts';
import type { UploadBatch } from '#web/files/public/sending/uploads.ts';

/** Somebody who is tagged under a ticket gets to see it, or its whole mailbox. */
export type GivenAccess = { membershipId: string; choice: 'ticket' | 'mailbox' };

/** A record of the CRM, and what the server knows it by. */
export type AttachedRecord = Pick<CrmShare, 'card'> & { token: string };

/** What a composer hands over. */
export type Outgoing = {
  text: string;
  /** Membership ids of the people whom the text tags. */
  mentions?: readonly string[];
  /** Who of them is let in to the ticket that is discussed. */
  access?: readonly GivenAccess[];
  quote?: MessageQuote;
  urgent?: boolean;
  gif?: ChatGif;
  crm?: AttachedRecord;
  /** Of the draft that this was until now, and what the server had of it. */
  draftKey?: string;
  knownDraft?: string;
  /** Files and links, which may still be on their way. */
  batch?: UploadBatch;
};

/** Where messages go: a conversation, or the thread under its message `parentId`. */
export type WritingPlace = { writerId: string; conversationId: string; parentId: string | null };

export type PendingMessage = Outgoing &
  WritingPlace & {
    /** The server takes a message with the same key once. */
    clientKey: string;
    at: string;
    /** The page that began to send it. An earlier version of the app did not keep it. */
    page?: string;
    failed: boolean;
    /** It failed because there was no line, and goes by itself once there is one again. */
    waits?: boolean;
    /** Names of files that went with the page in which they were chosen. */
    lostFiles?: readonly string[];
  };
