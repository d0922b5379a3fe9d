/*
 * Holds the words and the tone of each fix, and decides which fix suits a selection and whether
 * the visit allows it. The kind from fixFor is the key into fixKindTables, which then gives the
 * button, the dialog and the log entry their words. The table is a Record over SupportFix, so a
 * new kind without its words does not compile.
 */
import type { RepVisit } from '#shared/records/support-visits.ts';
import { SUPPORT_FIX_LEVEL, type SupportFix } from '#shared/vocabulary/support-visits.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import type { Selection } from './selection.ts';

/**
 * `button` starts the fix, `title` and `confirm` belong to the dialog, and `done` goes into the
 * visit log.
 */
type FixWords = { button: Word; title: Word; confirm: Word; danger: boolean; done: Word };

export const fixKindTables: Record<SupportFix, FixWords> = {
  ticket_trash: {
    button: wordKey('Move to Trash'),
    title: wordKey('Move this ticket to Trash?'),
    confirm: wordKey('Move to Trash'),
    danger: true,
    done: wordKey('Moved a ticket to Trash'),
  },
  ticket_restore: {
    button: wordKey('Restore'),
    title: wordKey('Restore this ticket?'),
    confirm: wordKey('Restore'),
    danger: false,
    done: wordKey('Restored a ticket'),
  },
  mailbox_sync: {
    button: wordKey('Read again now'),
    title: wordKey('Read this mailbox again now?'),
    confirm: wordKey('Read again now'),
    danger: false,
    done: wordKey('Read a mailbox again'),
  },
  device_sign_out: {
    button: wordKey('Sign out this device'),
    title: wordKey('Sign out this device?'),
    confirm: wordKey('Sign out'),
    danger: true,
    done: wordKey('Signed out a device'),
  },
};

export function fixFor(selection: Selection): SupportFix {
  if (selection.kind === 'ticket') return selection.trashed ? 'ticket_restore' : 'ticket_trash';
  return selection.kind === 'mailbox' ? 'mailbox_sync' : 'device_sign_out';
}

/** Why the visitor may not fix anything; null when they may. */
export function fixBlockedReason({ can, level }: Pick<RepVisit, 'can' | 'level'>): string | null {
  // The mode is tested before the level, so a Look only visit at too low a level is told about the
  // code first.
  if (!can.fix) return translate('This is a Look only visit. Ask the vavado for a Look and fix code.');
  return level < SUPPORT_FIX_LEVEL ? translate('Needs staff level 2.') : null;
}
