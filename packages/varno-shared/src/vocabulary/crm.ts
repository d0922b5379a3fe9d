/** The link to Halvo CRM: what travels over it. */

import { inEnglish, type Word, wordKey } from '../words.ts';

/** The records that a page of the CRM may share into the app, as cards. */
export const CRM_CARD_KINDS = ['client', 'job', 'task', 'document'] as const;
export type CrmCardKind = (typeof CRM_CARD_KINDS)[number];

/** Cards of the last two kinds are made by the server alone. */
export const crmCardKindLabels: Readonly<Record<CrmCardKind | CrmSentKind, Word>> = {
  client: wordKey('Client'),
  job: wordKey('Job'),
  task: wordKey('Task'),
  document: wordKey('Document'),
  invoice: wordKey('Invoice'),
  quote: wordKey('Quote|price'),
};

/** E-mails that the CRM prepares, and the category of the ticket that each one starts when it is sent. */
export const CRM_SENT_CATEGORIES = {
  invoice: inEnglish('Invoice sent'),
  quote: inEnglish('Quote sent'),
} as const;
type CrmSentKind = keyof typeof CRM_SENT_CATEGORIES;

export const CLIENT_KINDS = ['person', 'business'] as const;

export const CRM_SEARCH_KINDS = ['client', 'job', 'invoice', 'quote'] as const;

export const CRM_DOCUMENT_CATEGORIES = [
  'engagement',
  'identity',
  'tax',
  'financial',
  'contract',
  'correspondence',
  'invoice',
  'other',
] as const;

/** Where a document filed in the CRM came from. */
export const CRM_DOCUMENT_SOURCES = ['ticket', 'message'] as const;

/** What a client can answer to a quote. */
export const QUOTE_ANSWERS = ['accepted', 'declined', 'changes', 'deposit_paid'] as const;

/** What the CRM's people call a quote. */
export const QUOTE_WORDS = ['Quote', 'Estimate'] as const;

export const CRM_KEY_PREFIX = 'halvocrm_';

/** Paths of the CRM that answer this server begin with it. */
export const CRM_API = '/api/halvo-varno';

/** How an invoice stands. */
export const INVOICE_STATES = ['paid', 'partial', 'awaiting', 'overdue', 'void'] as const;
export type InvoiceState = (typeof INVOICE_STATES)[number];
