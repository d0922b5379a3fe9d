/**
 * What the server and the CRM send each other over the link. The server asks below `CRM_API`, with the connection key as its
 * bearer token:
 *
 *     PUT  connection              crmHelloRule             → crmConnectionRule
 *     POST clients/lookup          crmClientLookupRule      → crmRecordsRule
 *     POST search                  crmSearchRule            → crmRecordsRule
 *     POST clients                 newCrmClientRule         → crmRecordRule
 *     GET  clients/top                                      → crmTopClientsRule
 *     GET  clients/{id}/summary    ?byUserId=               → crmSummaryRule
 *     PUT  tickets/{id}            crmTicketRule
 *     POST documents               ?crmDocumentClientRule, crmDocumentHeaders → crmFiledRule
 *     GET  documents/{id}/file     ?byUserId=               → the document
 *     POST shares/redeem           crmRedeemRule            → crmSharedRule
 *     GET  emails/{id}             ?byUserId=               → crmPreparedEmailRule
 *     GET  emails/{id}/file        ?byUserId=               → the PDF
 *     PUT  emails/{id}/outcome     crmEmailOutcomeRule
 *     GET  qimo                                             → crmQimoRule
 *     PUT  qimo/joined             crmJoinQimoRule          → crmQimoRule
 *     PUT  qimo/profile            crmProfileRule
 *
 * What people look up and do there by way of Sibbo is in `crm-work.ts`, `crm-documents.ts` and `crm-schedule.ts`, the calendars that
 * they connected there in `crm-calendars.ts`.
 *
 * What makes something there carries an `idempotency-key`, so that it is made once. A refusal is
 * `{ error: { message, code? } }`, with one of `CRM_REFUSALS` where there is more to tell. The CRM asks the server, with the same key:
 *
 *     GET  /api/crm/inboxes                                 → crmMailboxesRule
 *     POST /api/crm/quote-answers  crmQuoteAnswerRule       → crmQuoteOutcomeRule
 */
import { z } from 'zod';
import {
  CLIENT_KINDS,
  CRM_CARD_KINDS,
  CRM_DOCUMENT_CATEGORIES,
  CRM_DOCUMENT_SOURCES,
  CRM_SEARCH_KINDS,
  CRM_SENT_CATEGORIES,
  INVOICE_STATES,
  QUOTE_ANSWERS,
  QUOTE_WORDS,
} from '../vocabulary/crm.ts';
import { TICKET_STATUSES } from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import { crmCardSchema } from './crm.ts';
import { day, emailAddress, id, plainEmailAddress, text, trimmedText, utcTime, webUrl } from './form.ts';
import { businessProfileRule } from './qimo-setup.ts';

/** `changed`: somebody has changed there what was to be taken back. */
export const CRM_REFUSALS = ['not_member', 'not_allowed', 'gone', 'changed'] as const;
export type CrmRefusal = (typeof CRM_REFUSALS)[number];

/** Who connects: the address under which the CRM reaches this server, and its organization there. */
export const crmHelloRule = z.object({
  url: webUrl(500),
  organization: z.object({ id, name: text(1, 160) }),
});

export const crmConnectionRule = z.looseObject({
  organization: z.looseObject({ id: text(1, 100), name: text(1, 300) }),
});

/** A record that was found. Clients have their addresses. */
export const crmRecordRule = crmCardSchema.extend({
  emails: z.array(z.string()).optional(),
  /** Under which the client themself opens it, where `links` asked for that. */
  clientLink: webUrl(500).nullish(),
});
export type CrmRecord = z.output<typeof crmRecordRule>;
export const crmRecordsRule = z.object({ data: z.array(crmRecordRule) });

export const crmTopClientsRule = z.object({ data: z.array(id) });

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
    /** Also the addresses under which clients open the records themselves. */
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
  kind: z.enum(CLIENT_KINDS),
  email: emailAddress.nullable().default(null),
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

/** Where the document lies now. */
export const crmFiledRule = z.looseObject({ id, url: webUrl(500) });

export const crmRedeemRule = z.object({ token: z.string(), byUserId: id });

/** A record that a page of the CRM has shared. `file`: it is a document that can be fetched. */
export const crmSharedRule = z.looseObject({
  card: crmCardSchema.extend({ kind: z.enum(CRM_CARD_KINDS) }),
  file: z.looseObject({ fileName: text(1, 255) }).nullable(),
});

const currency = text(3, 3);
const minor = z.int();
const sold = {
  id,
  url: webUrl(500),
  number: z.string(),
  lines: z.array(z.string()),
  /** Null where the person may not see amounts. */
  totalMinor: minor.nullable(),
  currency,
  issuedOn: day,
};

/** What the CRM knows of a client, as far as the person may see it there. */
export const crmSummaryRule = z.object({
  moneyHidden: z.boolean(),
  summary: z
    .object({
      /** `top`: among the best tenth. */
      tier: z.object({ level: z.string() }),
      client: z.object({
        /** `business`, or a person. */
        kind: z.string(),
        since: day,
        lastActivityAt: utcTime,
        lookedAfterBy: z.string().nullable(),
        url: webUrl(500),
      }),
      money: z
        .object({
          invoiceCount: z.int(),
          billedMinor: minor,
          billedLast12MonthsMinor: minor,
          owingMinor: minor,
          overdueMinor: minor,
          currency,
          /** Some invoices are in another one, and not in these sums. */
          otherCurrencies: z.boolean(),
        })
        .nullable(),
      quotes: z
        .array(z.object({ ...sold, state: z.string(), invoiced: z.boolean(), validUntil: day.nullable() }))
        .nullable(),
      jobs: z
        .array(z.object({ id, url: webUrl(500), title: z.string(), stage: z.string(), open: z.boolean() }))
        .nullable(),
      appointments: z
        .object({
          last: z.object({ at: utcTime, title: z.string(), status: z.string() }).nullable(),
          next: z.object({ at: utcTime, title: z.string() }).nullable(),
        })
        .nullable(),
      /** The newest first. */
      invoices: z.array(z.object({ ...sold, state: z.enum(INVOICE_STATES) })).nullable(),
      payments: z
        .array(
          z.object({
            receivedOn: day,
            amountMinor: minor,
            currency,
            invoiceNumber: z.string().nullable(),
            voided: z.boolean(),
          }),
        )
        .nullable(),
    })
    .nullable(),
});
export type CrmSummary = z.output<typeof crmSummaryRule>;

/** The business profile that both products share once somebody has joined them. The newer one counts. */
export const crmProfileRule = businessProfileRule.extend({ updatedAt: utcTime, updatedBy: personName });

/** Whether the CRM has a Halvo Qimo of its own. */
export const crmQimoRule = z.looseObject({ enabled: z.boolean(), profile: crmProfileRule.nullable() });
export type CrmQimo = z.output<typeof crmQimoRule>;

export const crmJoinQimoRule = z.object({ byUserId: id });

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
    /** The page of the invoice or quote there. */
    url: webUrl(500).optional(),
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
  currency,
  at: utcTime,
});
export type CrmQuoteAnswer = z.output<typeof crmQuoteAnswerRule>;

export const crmQuoteOutcomeRule = z.union([madeTicket, failed]);
export type CrmQuoteOutcome = z.output<typeof crmQuoteOutcomeRule>;
