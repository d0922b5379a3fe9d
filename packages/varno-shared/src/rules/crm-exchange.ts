/** What the server and the CRM send each other over the link. */
import { z } from 'zod';
import {
  CRM_DOCUMENT_CATEGORIES,
  CRM_DOCUMENT_SOURCES,
  CRM_SEARCH_KINDS,
  CRM_SENT_CATEGORIES,
  QUOTE_ANSWERS,
  QUOTE_WORDS,
} from '../vocabulary/crm.ts';
import { TICKET_STATUSES } from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import { emailAddress, id, plainEmailAddress, text, trimmedText, utcTime, webUrl } from './form.ts';

const personName = text(0, 120).nullable();

/** Which clients have these addresses? */
export const crmClientLookupRule = z.object({ emails: z.array(emailAddress).min(1).max(20) });

export const crmSearchRule = z
  .object({
    words: z.array(trimmedText(1, 60)).max(8),
    kinds: z
      .array(z.enum(CRM_SEARCH_KINDS))
      .min(1)
      .max(CRM_SEARCH_KINDS.length)
      .refine((kinds) => new Set(kinds).size === kinds.length, inEnglish('kinds must be unique')),
    clientId: id.optional(),
    links: z.boolean().optional(),
    /** The person who searches: the CRM shows what they may see there. */
    byUserId: id,
  })
  .refine(({ words, clientId }) => words.length > 0 || clientId !== undefined, {
    path: ['words'],
    message: inEnglish('Words, or a client.'),
  });
export type CrmSearch = z.output<typeof crmSearchRule>;

export const newCrmClientRule = z.object({
  name: trimmedText(1, 160),
  email: emailAddress,
  byUserId: id.optional(),
});

/** Tells the CRM how a client's ticket stands. */
export const crmTicketRule = z.object({
  clientId: id.nullable(),
  mailbox: z.object({ id, name: trimmedText(1, 80), address: emailAddress }).nullish(),
  number: z.int().min(1),
  subject: text(0, 300),
  status: z.enum(TICKET_STATUSES),
  assigneeUserId: id.nullable(),
  assigneeName: personName,
  category: text(0, 40).nullable(),
  url: webUrl(500),
  lastMessageAt: utcTime,
  version: z.int().min(0),
  lastReply: z.object({ messageId: id, at: utcTime, byUserId: id.nullable(), byName: personName }).nullish(),
});
export type CrmTicket = z.output<typeof crmTicketRule>;

/** The body is the document. */
export const crmDocumentHeaders = z.looseObject({
  'x-file-name': text(1, 600),
  'x-by-user-id': id,
  'x-document-title': text(0, 600).optional(),
  'x-document-category': z.enum(CRM_DOCUMENT_CATEGORIES).optional(),
  'x-varno-source': z.enum(CRM_DOCUMENT_SOURCES),
  'x-varno-source-id': id,
});

export const crmDocumentClientRule = z.object({ clientId: id });

/** The mailboxes that the CRM may send from. */
export const crmMailboxesRule = z.object({
  inboxes: z.array(z.object({ id, name: trimmedText(1, 200), address: plainEmailAddress })).max(50),
});

const client = z.looseObject({ id, name: text(1, 300) }).nullable();

/** An invoice or a quote that the CRM has made ready to send. */
export const crmPreparedEmailRule = z
  .looseObject({
    id,
    kind: z.enum(['invoice', 'quote']),
    recordId: id,
    number: text(1, 60),
    mailboxId: id,
    to: z.array(emailAddress).min(1).max(5),
    subject: trimmedText(1, 200),
    text: trimmedText(1, 5000),
    category: z.enum(CRM_SENT_CATEGORIES),
    client,
    sender: z.looseObject({ userId: id, name: text(1, 300) }),
    /** The PDF that goes with it. */
    file: z.looseObject({ fileName: text(1, 255) }),
    buttons: z
      .array(z.looseObject({ label: trimmedText(1, 40), url: webUrl(500, inEnglish('http(s) only')) }))
      .max(4)
      .optional(),
  })
  .refine(({ kind, category }) => category === CRM_SENT_CATEGORIES[kind], {
    path: ['category'],
    message: inEnglish("The category is the kind's own."),
  });
export type CrmPreparedEmail = z.output<typeof crmPreparedEmailRule>;

const madeTicket = z.object({ ok: z.literal(true), ticketId: id });
const failed = z.object({ ok: z.literal(false), error: trimmedText(1, 300) });

export const crmEmailOutcomeRule = z.union([
  madeTicket,
  failed,
  z.object({ ok: z.literal(false), cancelled: z.literal(true) }),
]);
export type CrmEmailOutcome = z.output<typeof crmEmailOutcomeRule>;

/** A client has answered a quote. */
export const crmQuoteAnswerRule = z.looseObject({
  id,
  kind: z.enum(QUOTE_ANSWERS),
  quote: z.looseObject({ id, number: text(1, 60), word: z.enum(QUOTE_WORDS), url: webUrl(500) }),
  client,
  ticketId: id.nullable(),
  mailboxId: id.nullable(),
  to: emailAddress.nullable(),
  name: trimmedText(0, 120).nullable(),
  note: trimmedText(0, 2000).nullable(),
  amountMinor: z.int().min(0).nullable(),
  currency: text(3, 3),
  at: utcTime,
});
export type CrmQuoteAnswer = z.output<typeof crmQuoteAnswerRule>;

export const crmQuoteOutcomeRule = z.union([madeTicket, failed]);
export type CrmQuoteOutcome = z.output<typeof crmQuoteOutcomeRule>;
