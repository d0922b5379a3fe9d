import { z } from 'zod';
import {
  AFTER_SENDING,
  BULK_ACTIONS,
  type BulkAction,
  PRIORITIES,
  TICKET_LIMITS,
  TICKET_LIST_VIEWS,
  TICKET_STATUSES,
  TICKETS_AT_ONCE,
  WHOSE_CHOICES,
} from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import {
  attempt,
  countFromText,
  emailAddress,
  fileIds,
  id,
  looseClientKey,
  optionalText,
  plainEmailAddress,
  text,
  time,
  trimmedText,
  utcTime,
} from './form.ts';

const subject = trimmedText(1, TICKET_LIMITS.subject);
const search = trimmedText(0, TICKET_LIMITS.search);
const replyText = trimmedText(1, TICKET_LIMITS.reply);

const assigneeList = text(0, 4000)
  .transform((list) => list.split(',').filter(Boolean))
  .pipe(
    z
      .array(z.union([z.literal('none'), id]))
      .min(1)
      .max(101),
  );

/** Where a list goes on: the answer before told it as `next`. */
const ticketCursor = z.string().regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z_\d{1,15}$/);

export const ticketListQuery = z.object({
  view: z.enum(TICKET_LIST_VIEWS).default('needs_reply'),
  assignee: z.union([z.enum(['me', 'none']), id]).optional(),
  assignees: assigneeList.optional(),
  category: id.optional(),
  mailbox: id.optional(),
  q: search.optional(),
  match: z.literal('words').optional(),
  clientId: id.optional(),
  cursor: ticketCursor.optional(),
  limit: countFromText({ least: 1, most: 200, byDefault: 100 }),
});
export type TicketListQuery = z.output<typeof ticketListQuery>;

export const sentListQuery = z.object({
  cursor: z
    .string()
    .regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z_[0-9a-f-]{36}$/)
    .optional(),
  mailbox: id.optional(),
  q: search.optional(),
  limit: countFromText({ least: 1, most: 100, byDefault: 50 }),
});
export type SentListQuery = z.output<typeof sentListQuery>;

const waitingOn = z.union([
  z.object({ kind: z.enum(['customer', 'client']) }),
  z.object({ kind: z.literal('member'), membershipId: id }),
]);

/** The ticket's, as the person's page showed it: what came here after that one they have not seen. */
const newestMessageId = id.nullish();

export const ticketChangeRule = z.object({
  status: z.enum(TICKET_STATUSES).optional(),
  waitingOn: waitingOn.optional(),
  assigneeMembershipId: id.nullish(),
  /** Only while nobody has it: several people may reach for a new ticket at once. */
  ifUnassigned: z.boolean().optional(),
  categoryId: id.nullish(),
  priority: z.enum(PRIORITIES).optional(),
  subject: subject.optional(),
  newestMessageId,
});
export type TicketChange = z.output<typeof ticketChangeRule>;

const bulkFields = z.object({
  ids: z.array(id).min(1).max(TICKETS_AT_ONCE),
  action: z.enum(BULK_ACTIONS),
  assigneeMembershipId: id.optional(),
  categoryId: id.nullish(),
  priority: z.enum(PRIORITIES).optional(),
  until: time.nullish(),
  at: time.optional(),
  /**
   * Undo of another status: whom each ticket waited on before. Its status goes back, and nothing else changes; what somebody
   * changed meanwhile stays. Without `versions`, only "done" is taken back.
   */
  putBack: z.record(id, waitingOn.nullable()).optional(),
  /** With `putBack`: they stood among what machines wrote. */
  automatic: z.boolean().optional(),
  /** The server's time of when the person saw each ticket. What somebody changed since then is left alone. */
  versions: z.record(id, utcTime).optional(),
  /** The same with every attempt, so that a lost answer does not change anything twice. */
  clientKey: looseClientKey.optional(),
  /** Tells what became of the attempt with this key. One that never came does nothing any more. */
  settle: z.boolean().optional(),
});
export type TicketBulkRequest = z.output<typeof bulkFields>;

const neededForAction: Partial<Record<BulkAction, [field: keyof TicketBulkRequest, message: string]>> = {
  assign: ['assigneeMembershipId', inEnglish('Choose who gets them.')],
  category: ['categoryId', inEnglish('Choose a category.')],
  priority: ['priority', inEnglish('Choose a priority.')],
  snooze: ['until', inEnglish('Choose until when.')],
  remind: ['at', inEnglish('Choose when.')],
  unremind: ['at', inEnglish('Choose when.')],
};

export const ticketBulkRule = bulkFields.check(({ value, issues }) => {
  const [field, message] = neededForAction[value.action] ?? [];
  // Null is a choice of its own: no category, or back from snooze.
  if (field && value[field] === undefined)
    issues.push({ code: 'custom', path: [field], message, input: value });
});

const sending = {
  then: z.enum(AFTER_SENDING).optional(),
  to: emailAddress.optional(),
  cc: z.array(plainEmailAddress).max(10).optional(),
  fileIds: fileIds.optional(),
  sendAt: time.optional(),
  /** The same with every attempt, so that a lost answer does not send twice. */
  clientKey: looseClientKey.optional(),
  /** The keys of earlier attempts in other words whose answers never came: this one takes their place. */
  insteadOf: z.array(looseClientKey).max(200).optional(),
  newestMessageId,
};

export const replyRule = z.object({ kind: z.literal('reply'), text: replyText, ...sending });
export type Reply = z.output<typeof replyRule>;

/** When the draft that the person read was changed last. */
const seen = utcTime;

/** `seen` is null for who saw no draft. Without it, whatever is there is written over. */
export const replyDraftRule = z.object({
  text: replyText,
  seen: seen.nullable().optional(),
  newestMessageId,
});
export type ReplyDraft = z.output<typeof replyDraftRule>;

/** The text is the saved draft's. */
export const sendDraftRule = z.object({ ...sending, seen: seen.optional() });
export type SendDraft = z.output<typeof sendDraftRule>;

/** The text is a follow-up to send in place of the recalled reply. */
export const recallRule = z.object({ text: optionalText(TICKET_LIMITS.reply).default(null) });

export const moveHoldRule = z.object({ sendAt: time });

export const ticketReactionRule = z.object({ emoji: text(1, 16) });

export const snoozeRule = z.object({ until: time.nullable() });

export const reminderRule = z.object({ at: time });

export const ticketClientRule = z.union([
  z.object({ clientId: id }),
  z.object({
    create: z.object({
      name: trimmedText(1, 160),
      clientKey: looseClientKey.optional(),
      insteadOf: attempt.insteadOf,
    }),
  }),
  z.object({ clientId: z.null() }),
]);
export type TicketClientChange = z.output<typeof ticketClientRule>;

export const newTicketRule = z.object({
  subject,
  details: trimmedText(0, TICKET_LIMITS.details).default(''),
  assigneeMembershipId: id.nullish(),
  priority: z.enum(PRIORITIES).default('normal'),
  categoryId: id.nullish(),
  fileIds: fileIds.default([]),
  clientKey: looseClientKey,
  /** The keys of earlier attempts in other words whose answers never came: this one takes their place. */
  insteadOf: z.array(looseClientKey).max(200).default([]),
});
export type NewTicket = z.output<typeof newTicketRule>;

export const inboxWhoseRule = z
  .object({
    whose: z.enum(WHOSE_CHOICES),
    people: z.array(id).max(100).default([]),
    unassigned: z.boolean().default(false),
  })
  .refine(({ whose, people, unassigned }) => whose !== 'people' || people.length > 0 || unassigned, {
    path: ['people'],
    message: inEnglish('Choose at least one.'),
  });
export type InboxWhoseChange = z.output<typeof inboxWhoseRule>;

/** Tickets that arrived since then, or all. */
export const shareUnassignedRule = z.object({ since: time.nullable().default(null) });

/** A chat message that shares a ticket. */
export const sharedTicketRule = z.object({
  ticketId: id,
  text: trimmedText(0, 2000).default(''),
  mentions: z.array(id).max(50).default([]),
  ...attempt,
});
