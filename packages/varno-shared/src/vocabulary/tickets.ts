import { type Word, wordKey } from '../words.ts';

export const TICKET_STATUSES = ['needs_reply', 'waiting', 'done', 'spam'] as const;
export type TicketStatus = (typeof TICKET_STATUSES)[number];

export const STATUS_LABELS: Record<TicketStatus, Word> = {
  needs_reply: wordKey('Needs reply'),
  waiting: wordKey('Waiting on customer'),
  done: wordKey('Done'),
  spam: wordKey('Spam'),
};

export const PRIORITIES = ['low', 'normal', 'high', 'urgent'] as const;
export type Priority = (typeof PRIORITIES)[number];

export const PRIORITY_LABELS: Record<Priority, Word> = {
  low: wordKey('Low'),
  normal: wordKey('Normal'),
  high: wordKey('High'),
  urgent: wordKey('Urgent'),
};

/** The views that the ticket list answers; the inbox has tabs beyond these. */
export const TICKET_LIST_VIEWS = [
  'needs_reply',
  'waiting',
  'done',
  'automatic',
  'spam',
  'all',
  'drafts',
  'snoozed',
  'deleted',
] as const;
export type TicketListView = (typeof TICKET_LIST_VIEWS)[number];

/** The names of the inbox's tabs. */
export const VIEW_LABELS: Readonly<Record<Exclude<TicketListView, 'all'>, Word>> = {
  needs_reply: wordKey('Needs reply'),
  waiting: wordKey('Waiting'),
  done: wordKey('Done'),
  automatic: wordKey('Automatic'),
  spam: wordKey('Spam'),
  drafts: wordKey('Drafts'),
  snoozed: wordKey('Snoozed'),
  deleted: wordKey('Deleted'),
};

export const BULK_ACTIONS = [
  'done',
  'waiting',
  'needs_reply',
  'spam',
  'assign',
  'unassign',
  'category',
  'priority',
  'delete',
  'restore',
  'snooze',
  'remind',
  'unremind',
] as const;
export type BulkAction = (typeof BULK_ACTIONS)[number];

/** What a ticket can become once its reply is sent. */
export const AFTER_SENDING = ['waiting', 'done', 'needs_reply'] as const;
export type AfterSending = (typeof AFTER_SENDING)[number];

/** Whose tickets the inbox shows. */
export const WHOSE_CHOICES = ['me', 'all', 'none', 'people'] as const;
export type WhoseChoice = (typeof WHOSE_CHOICES)[number];

/** How long a deleted ticket can be restored. */
export const DELETED_DAYS = 30;

/** So many are changed in one request, or looked at by the assistant together. */
export const TICKETS_AT_ONCE = 200;

/** The most characters of what people type about a ticket. */
export const TICKET_LIMITS = { subject: 300, details: 20_000, reply: 50_000, search: 120 } as const;

type HeldTicket<Assignee> = {
  internal: boolean;
  automatic: boolean;
  status: TicketStatus;
  assignee: Assignee | null;
};

/** The colleague who has an open internal ticket, when that is not the given member. */
export function heldByOther<Assignee extends { membershipId: string }>(
  ticket: HeldTicket<Assignee>,
  membershipId: string | null | undefined,
): Assignee | null {
  const open = ticket.internal && !ticket.automatic && ticket.status === 'needs_reply';
  return open && membershipId && ticket.assignee?.membershipId !== membershipId ? ticket.assignee : null;
}
