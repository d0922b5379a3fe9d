/** What a ticket's customer and the team wrote to each other, and what the team has not sent yet. */
import type { AfterSending } from '../vocabulary/tickets.ts';
import type { FileInfo } from './files.ts';
import type { NamedPerson } from './people.ts';

/** `dev_outbox`: kept in this server's outbox, since the mailbox has no way to send. */
export type Delivery = 'sent' | 'failed' | 'bounced' | 'complained' | 'dev_outbox';

/** Why an e-mail did not leave, or why a mailbox does not work. */
export type MailError =
  | 'auth_failed'
  | 'connection_failed'
  | 'tls_failed'
  | 'timeout'
  | 'rejected'
  | 'private_address'
  | 'mailbox_missing'
  | 'reconnect_needed'
  | 'ingest_failed'
  | 'ticket_deleted'
  | 'no_address'
  | 'mailbox_removed'
  | 'no_server'
  | 'author_left'
  | 'author_may_not'
  | 'files_missing'
  | 'reconnect_to_send'
  | 'too_big'
  | 'interrupted'
  | 'unknown';

/** Why an e-mail came back. */
export type BounceReason =
  | 'no_such_address'
  | 'suppressed'
  | 'mailbox_full'
  | 'too_large'
  | 'content_rejected'
  | 'temporary'
  | 'rejected'
  | 'cc_bounced';

export type Attachment = {
  /** Null when the file was not kept; `note` tells why. */
  file: FileInfo | null;
  name: string;
  size: number;
  note: string | null;
  /** It stands inside the message's HTML. */
  inline: boolean;
};

export type Reaction = { emoji: string; count: number; mine: boolean; people: { name: string }[] };

export type TicketMessage = {
  id: string;
  /** `in`: from the customer; `out`: from the organization. */
  kind: 'in' | 'out';
  /** `app`: one of the maker's other apps; `crm`: the CRM's estimate link. */
  via: 'email' | 'chat' | 'app' | 'crm';
  at: string;
  subject: string | null;
  text: string;
  /** Cleaned. Pictures carry `data-file-id` or `data-remote-src` in place of a source. */
  html: string | null;
  from: { name: string | null; email: string | null };
  to: string[];
  cc: string[];
  bcc: string[];
  /** The member who wrote it. */
  author: NamedPerson | null;
  /** Present on the reader's own: the key they were sent with. */
  clientKey?: string;
  byQimo: boolean;
  /** The mailbox's “we got your email”. */
  autoReply: boolean;
  /** Written in the mailbox's own e-mail app, and found in its Sent folder. */
  sentOutside: boolean;
  /** From before the mailbox was connected. */
  historic: boolean;
  /** Of outgoing e-mail; null while it is being sent. */
  delivery: Delivery | null;
  /** For `failed` a `MailError`, for `bounced` a `BounceReason`. */
  deliveryError: string | null;
  /** The password-protected link of the e-mail. Any other state: locked after too many wrong passwords. */
  locked: { state: string; expiresAt: string; openedAt: string | null } | null;
  /** `followedUp`: another e-mail has asked the customer to disregard it. */
  recalled: { by: { name: string } | null; at: string; followedUp: boolean } | null;
  /** The download link in place of files: `expired`, `withdrawn`; any other state works. */
  fileLink: { state: string; url: string | null; expiresAt: string } | null;
  reactions: Reaction[];
  attachments: Attachment[];
};

/** A reply that waits for its time, and can be undone until then. */
export type TicketHold = {
  id: string;
  /** The person chose the time; otherwise it waits as long as Undo is offered. */
  scheduled: boolean;
  sendAt: string;
  to: string;
  cc: string[];
  text: string;
  signature: string | null;
  files: FileInfo[];
  mine: boolean;
  /** Present on the reader's own: the key they were sent with. */
  clientKey?: string;
  /** Null when that person has left. */
  by: { name: string } | null;
  draftId: string | null;
  /** The ticket's status once it has gone. */
  then: AfterSending;
  at: string;
};

export type DraftMaker = 'ketto_ai' | 'person';

/** The one reply draft of a ticket, which the whole team sees. */
export type TicketDraft = {
  id: string;
  /** The reply, or why none is needed. */
  text: string;
  madeBy: DraftMaker;
  /** A person changed what the AI wrote. */
  edited: boolean;
  updatedBy: { name: string } | null;
  updatedAt: string;
  /** The customer wrote again since. */
  outdated: boolean;
  /** False when the AI would rather have a person write it. */
  confident: boolean;
  /** The AI read the client's records in the CRM. */
  clientRecords: boolean;
  /** The name of the saved reply that the AI made it from. */
  savedReply: string | null;
  /** What to look at before sending. */
  checks: string[];
  noReply: boolean;
};
