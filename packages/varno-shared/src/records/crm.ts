/** What pages learn of the organization's CRM. */
import type { CrmCard } from '../rules/crm.ts';
import type { CrmPreparedEmail, CrmSummary } from '../rules/crm-exchange.ts';
import type { FileInfo } from './files.ts';
import type { TicketHead } from './tickets.ts';

/** GET /crm-link: the organization's connection to its CRM. */
export type CrmLink = {
  /** `not_connected`, `connected`; anything else means that it does not work. */
  status: string;
  /** The organization's name in the CRM. */
  organizationName: string | null;
  crmUrl: string | null;
  lastError: string | null;
  connectedAt: string | null;
};

/** GET /crm/clients */
export type CrmClient = { id: string; name: string };

/** GET /tasks/clients: `state` is `ok`, or tells that the CRM could not search. */
export type FoundClients = { state: string; data: CrmClient[] };

/** GET /tickets/{id}/customer: who wrote, as far as the reader may know. */
export type CustomerSummary = {
  /** Null without a linked client, and when the CRM told nothing. */
  summary: ClientSummary | null;
  history: CustomerHistory;
  /** `unreachable`: the CRM did not answer. */
  crm: string;
  /** The reader's role in the CRM does not show amounts. */
  moneyHidden: boolean;
};
export type ClientSummary = NonNullable<CrmSummary['summary']>;

/** What the same address wrote before this ticket. */
export type CustomerHistory = {
  ticketCount: number;
  firstAt: string | null;
  lastMessage: { at: string; ticketId: string; number: number; excerpt: string } | null;
  /** The newest of them. */
  tickets: (Pick<TicketHead, 'id' | 'number' | 'subject' | 'status'> & { at: string })[];
};

/** POST /crm/shares/redeem: a record that a page of the CRM has shared. */
export type CrmShare = {
  card: CrmCard;
  /** Goes with the message that shows the card. */
  cardToken: string;
  /** The document itself. */
  file?: FileInfo;
};

/** POST /crm/outbox/{id}/open: an e-mail that the CRM has made ready. */
export type CrmOutboxEmail = {
  item: Pick<CrmPreparedEmail, 'id' | 'to' | 'subject' | 'text' | 'kind'> & {
    /** Null when the person does not use the one that the CRM chose. */
    mailboxId: string | null;
    client: CrmClient | null;
    fileName: string;
    buttons?: { label: string }[];
  };
  /** The PDF. */
  file: FileInfo;
};

declare module './chat.ts' {
  interface MessageCards {
    /** A record of the CRM. */
    crmCard: CrmCard;
  }
}
