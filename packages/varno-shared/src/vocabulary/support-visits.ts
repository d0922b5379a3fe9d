import { type Word, wordKey } from '../words.ts';

export const supportModes = ['look', 'fix'] as const;
export type SupportMode = (typeof supportModes)[number];

export const supportModeLabels: Record<SupportMode, Word> = {
  look: wordKey('Look only'),
  fix: wordKey('Look and fix'),
};

export const supportPrivacyLine = wordKey(
  "Halvo Support can't read your messages or see your pictures unless you show them.",
);

/** A code waits for as long to be used. */
export const SUPPORT_CODE_MS = 15 * 60_000;

/** What an organization may show to support during a visit. */
export const SHOWN_ITEM_KINDS = ['message', 'email', 'file'] as const;
export type ShownItemKind = (typeof SHOWN_ITEM_KINDS)[number];

export const SUPPORT_FIXES = ['ticket_trash', 'ticket_restore', 'mailbox_sync', 'device_sign_out'] as const;
export type SupportFix = (typeof SUPPORT_FIXES)[number];

export const VISIT_TICKET_VIEWS = ['open', 'deleted', 'all'] as const;
export type VisitTicketView = (typeof VISIT_TICKET_VIEWS)[number];

/** From this level on, members of Halvo Support may carry out fixes. */
export const SUPPORT_FIX_LEVEL = 2;
