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

/** What a vavado may show to support during a visit. */
export const SHOWN_ITEM_KINDS = ['message', 'email', 'file'] as const;
export type ShownItemKind = (typeof SHOWN_ITEM_KINDS)[number];

export const SUPPORT_FIXES = ['ticket_trash', 'ticket_restore', 'mailbox_sync', 'device_sign_out'] as const;
export type SupportFix = (typeof SUPPORT_FIXES)[number];

export const VISIT_TICKET_VIEWS = ['open', 'deleted', 'all'] as const;
export type VisitTicketView = (typeof VISIT_TICKET_VIEWS)[number];
