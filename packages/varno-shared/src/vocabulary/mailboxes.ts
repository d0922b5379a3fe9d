/** The addresses that an organization answers from: how their mail comes in, who sees it and who gets its tickets. */

import { type Word, wordKey } from '../words.ts';

/** `forwarding`: the mail's provider passes it on to us; `imap`: we read it from the mail server. */
export const INBOUND_WAYS = ['forwarding', 'imap'] as const;
export type InboundWay = (typeof INBOUND_WAYS)[number];

/** Where a mailbox can be connected by consent on the provider's own page, without a password. */
export const CONSENT_PROVIDERS = ['google', 'microsoft'] as const;
export type ConsentProvider = (typeof CONSENT_PROVIDERS)[number];

export const MAILBOX_ACCESS = ['team', 'chosen'] as const;
export type MailboxAccess = (typeof MAILBOX_ACCESS)[number];

export const ASSIGNMENT_MODES = ['vavado', 'none', 'share_evenly', 'one'] as const;
export type AssignmentMode = (typeof ASSIGNMENT_MODES)[number];

export const ASSIGNMENT_MODE_LABELS: Record<AssignmentMode, Word> = {
  vavado: wordKey('Same as the vavado'),
  none: wordKey('Nobody, picked up by hand'),
  share_evenly: wordKey('Share evenly among…'),
  one: wordKey('Always to one person'),
};

/** What happens on the mail server to mail that has been taken in. */
export const AFTER_INTAKE = ['leave', 'seen', 'move'] as const;
export type AfterIntake = (typeof AFTER_INTAKE)[number];

/** The folder on the mail server that `move` moves into. */
export const MAIL_FOLDER_NAME = 'Halvo Varno';

/** What deleting a ticket does to its mail on the mail server. */
export const SERVER_DELETE = ['ask', 'keep', 'trash'] as const;
export type ServerDelete = (typeof SERVER_DELETE)[number];
export const SERVER_DELETE_DAYS = [0, 7, 15, 30] as const;

/** Making room on the mail server: how old the mail is that goes, and how much of it goes at once. */
export const OLDER_THAN_MONTHS = [3, 6, 12] as const;
export const MAKE_ROOM_BATCH = 5000;

/** Bringing in the mail from before the mailbox was connected. */
export const HISTORY_ACTIONS = ['start', 'pause', 'resume', 'stop'] as const;
export type HistoryAction = (typeof HISTORY_ACTIONS)[number];
/** About how many e-mails of it come in. */
export const HISTORY_PER_MINUTE = 50;

/** Longest texts. */
export const MAILBOX_LIMITS = {
  name: 80,
  signature: 2000,
  automaticReply: 2000,
  declineReason: 500,
} as const;
