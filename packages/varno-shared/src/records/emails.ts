/** E-mails that the team writes first, and those that it has sent. */

import type { EmailDraftChange } from '../rules/emails.ts';
import type { AfterSending } from '../vocabulary/tickets.ts';
import type { FileInfo } from './files.ts';
import type { Delivery } from './messages.ts';
import type { NamedPerson } from './people.ts';

/** GET /emails/drafts: an unsent e-mail that everyone who sends from its mailbox can go on with. */
export type EmailDraft = Omit<EmailDraftChange, 'seen'> & {
  id: string;
  /** Saved by the reader. */
  mine: boolean;
  /** Null when that person has left. */
  by: { name: string } | null;
  updatedAt: string;
};

/** POST /emails, and its `send` once it waits; GET /emails/attempt, where nothing means that it never came. */
export type NewEmailResult = {
  /** The ticket that it became. */
  ticket?: { id: string };
  /** It waits: for as long as Undo is offered, or for the chosen time. */
  held?: { holdId: string; sendAt: string; to: string[]; isScheduled: boolean };
  /** No mail server took it. It can be tried again on its ticket. */
  failed?: true;
};

/** GET /emails/scheduled: one's own e-mails that wait for the time that one chose. */
export type ScheduledEmail = {
  /** Of the hold. */
  id: string;
  kind: 'reply' | 'new';
  ticket: { id: string; number: number } | null;
  to: string[];
  cc: string[];
  subject: string;
  text: string;
  files: FileInfo[];
  /** What a reply makes of its ticket. */
  then: AfterSending;
  draftId: string | null;
  sendAt: string;
  /** When it was written. */
  at: string;
  mailbox: { name: string } | null;
};

/** GET /sent */
export type SentEmail = {
  id: string;
  ticketId: string;
  ticketNumber: number;
  to: string[];
  subject: string | null;
  preview: string;
  at: string;
  author: NamedPerson | null;
  mailbox: { name: string } | null;
  recalled: boolean;
  /** From before the mailbox was connected. */
  historic: boolean;
  /** Written in the mailbox's own e-mail app. */
  sentOutside: boolean;
  /** Read behind a password. */
  locked: boolean;
  delivery: Delivery | null;
};
/** `next`: what to ask for the page after this one. */
export type SentEmails = { data: SentEmail[]; next: string | null };

/** GET /locked-emails/{key}: what the link in a protected e-mail tells before the password. */
export type LockedEmailDoor = {
  /** The company that sent it. */
  from: string;
  /** Who wrote it there, and the address that the customer knows. */
  writer: string | null;
  address: string | null;
  expiresAt: string;
  state: 'open' | 'expired' | 'withdrawn' | 'locked';
};

/** POST /locked-emails/{key}: the words behind the password. */
export type UnlockedEmail = { subject: string; html: string; writer: string | null; at: string };
