/** The panes' words for what the server names by a key. */
import type { VisitConversation, VisitFile } from '#shared/records/support-visits.ts';
import type { VisitTicketView } from '#shared/vocabulary/support-visits.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The Record type asks for a word for each TicketStatus, so a new status has to be added here too.
 * The entries are keys for words, and statusText translates them when it is called.
 */
const ticketStatuses: Record<TicketStatus, Word> = {
  needs_reply: wordKey('Needs a reply'),
  waiting: wordKey('Waiting'),
  done: wordKey('Done'),
  spam: wordKey('Spam'),
};

export const conversationKinds: Record<VisitConversation['kind'], Word> = {
  channel: wordKey('Channel'),
  direct: wordKey('Direct message'),
  group: wordKey('Group'),
};

export const filePlaces: Record<VisitFile['where'], Word> = {
  chat: wordKey('in chat'),
  email: wordKey('in an email'),
  pending: wordKey('not attached yet'),
};

/**
 * The tickets pane looks up each of its radio buttons here and translates the entry as it draws.
 */
export const ticketViewChoices: Record<VisitTicketView, Word> = {
  open: wordKey('Open|state'),
  deleted: wordKey('In Trash'),
  all: wordKey('All'),
};

/** Newer servers may know others. */
export const statusText = (status: string): string =>
  Object.hasOwn(ticketStatuses, status) ? translate(ticketStatuses[status as TicketStatus]) : status;

/** What the server has no better words for: "mailbox_sync". */
export const keyText = (key: string): string => key.replaceAll('_', ' ');

/**
 * Only exactly 1 takes the singular, so 0 gives "0 files". The tickets pane checks for more than 0
 * first and so leaves that text out.
 */
export const filesText = (n: number): string =>
  n === 1 ? translate('1 file') : translate('{n} files', { n });
export const messagesText = (n: number): string =>
  n === 1 ? translate('1 message') : translate('{n} messages', { n });
export const repliesText = (n: number): string =>
  n === 1 ? translate('1 reply') : translate('{n} replies', { n });
/**
 * The button on a person's row shows this even for 0, as "0 devices".
 */
export const devicesText = (n: number): string =>
  n === 1 ? translate('1 device') : translate('{n} devices', { n });
