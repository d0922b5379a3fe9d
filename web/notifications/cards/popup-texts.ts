/*
 * Says for each kind of card which icon, line, name and buttons it has. The tables are records
 * over `PopupKind`, so a new kind does not compile until each of them has an entry. Lines and
 * names are translated when they are asked for; button labels stay word keys, to be translated
 * where they are drawn.
 */
import {
  AtSign,
  type LucideIcon,
  MessageCircle,
  MessageSquareText,
  MessagesSquare,
  TicketPlus,
  UserRoundCheck,
} from 'lucide-react';
import type { PopupCard } from '#shared/records/popups.ts';
import type { PopupKind } from '#shared/vocabulary/notifications.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

export const popupKindIcons: Record<PopupKind, LucideIcon> = {
  direct: MessageCircle,
  mention: AtSign,
  thread_reply: MessageSquareText,
  new_ticket: TicketPlus,
  assigned: UserRoundCheck,
  live_chat: MessagesSquare,
};

/**
 * Functions rather than finished strings: `translate` runs for each call, not once when the module
 * loads. A kind with a place has whole sentences for both cases, since `where` may be null.
 */
const LINES: Record<PopupKind, (where: string | null) => string> = {
  direct: () => translate('Direct message'),
  mention: (where) => (where ? translate('Mentioned you in {where}', { where }) : translate('Mentioned you')),
  thread_reply: () => translate('Replied in a thread you follow'),
  new_ticket: (where) => (where ? translate('New ticket · {where}', { where }) : translate('New ticket')),
  assigned: (where) =>
    where ? translate('Assigned you a ticket · {where}', { where }) : translate('Assigned you a ticket'),
  live_chat: () => translate('Live chat'),
};

export const popupLine = ({ kind, where }: PopupCard): string => LINES[kind](where);

/** Names that stand for somebody whose own nobody knows. */
export function popupWhoName({ whoName, kind }: PopupCard): string {
  // The fixed names arrive in English and are compared exactly. Any other name is a person's own
  // and passes through untranslated.
  if (whoName === 'A customer') return translate('A customer');
  if (whoName === 'Website visitor') return translate('Website visitor');
  if (whoName && whoName !== 'Halvo Varno') return whoName;
  // Without a name a live chat comes from a “Website visitor”, while other kinds get the general
  // sender's name. If the card itself brings that sender's name, it stays, in a live chat too.
  return !whoName && kind === 'live_chat' ? translate('Website visitor') : translate('Halvo Varno');
}

export type PopupButton = { label: Word; does: 'reply' | 'markRead' | 'open' | 'assign' };

const reply: PopupButton = { label: wordKey('Reply'), does: 'reply' };
const open: PopupButton = { label: wordKey('Open'), does: 'open' };
const markRead: PopupButton = { label: wordKey('Mark as read'), does: 'markRead' };
/**
 * `popupButtons` finds this button by identity. A copy with the same label in the table below
 * would stay even where `canAssign` is false.
 */
const assign: PopupButton = { label: wordKey('Assign to me'), does: 'assign' };

/**
 * The order counts, as the first button is the main one. A new ticket that the reader may not take
 * is left with just “Open”.
 */
const BUTTONS: Record<PopupKind, readonly PopupButton[]> = {
  direct: [reply, markRead],
  mention: [reply, open],
  thread_reply: [reply, { label: wordKey('Open thread'), does: 'open' }],
  new_ticket: [open, assign],
  assigned: [open, markRead],
  live_chat: [
    { label: wordKey('Answer|button'), does: 'reply' },
    { label: wordKey('Open chat'), does: 'open' },
  ],
};

/** The first one is the main one. */
export const popupButtons = ({ kind, canAssign }: PopupCard): readonly PopupButton[] =>
  BUTTONS[kind].filter((button) => canAssign || button !== assign);
