/** What the stand-in of the CRM keeps: each record is a document of its kind. */
import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { all, get, insert, type Sql, sql, update } from '#server/core/database.ts';
import { localSite } from '#server/core/local-sites.ts';
import { settings } from '#server/core/settings.ts';
import type { CrmEmailOutcome, CrmPreparedEmail, CrmQimo, CrmTicket } from '#shared/rules/crm-exchange.ts';
import { moneyWith } from '#shared/texts/money.ts';
import type { InvoiceState, QUOTE_ANSWERS, QUOTE_WORDS } from '#shared/vocabulary/crm.ts';
import type { ClientType, MemoryKind } from '#shared/vocabulary/sibbo.ts';

type Sold = { number: string; lines: string[]; totalMinor: number; currency: string; issuedOn: string };

/** What was there before somebody did something, and after: as JSON, or null where there was nothing. */
export type Change = { id: string; before: string | null; after: string | null };

/** By kind. */
export type Contents = {
  company: { name: string; quoteWord: (typeof QUOTE_WORDS)[number]; currency?: string };
  /** That connects Halvo Varno. `varno`: where that is, once it has called. */
  key: { hash: string; sealed: string; varno: string | null };
  client: {
    name: string;
    kind: 'business' | 'person';
    emails: string[];
    since: string;
    lastActivityAt: string;
    lookedAfterBy: string | null;
    phone?: string | null;
    type?: ClientType | null;
  };
  job: { title: string; stage: string; open: boolean };
  task: {
    title: string;
    notes: string | null;
    dueOn: string | null;
    done: boolean;
    /** Whose it is, by their id. */
    assignee: string | null;
    steps: { id: string; text: string; done: boolean }[];
  };
  note: { body: string; at: string };
  /** Of Sibbo, about a client. */
  memory: {
    kind: MemoryKind;
    text: string;
    source: 'noticed' | 'remembered';
    status: 'open' | 'sorted' | null;
    pinned: boolean;
    at: string;
    /** Whoever told Sibbo. */
    byUserId: string;
  };
  /** `userId`: whose it is. */
  appointment: {
    at: string;
    title: string;
    status: 'planned' | 'came' | 'no_show' | 'cancelled';
    minutes?: number;
    userId?: string | null;
    video?: boolean;
  };
  document: {
    title: string;
    fileName: string;
    size: number;
    from: string | null;
    on?: string;
    /** What stands in it, as far as that is known here. */
    text?: string;
  };
  /** `reminders`: when the client was reminded. */
  invoice: Sold & { state: InvoiceState; paidMinor: number; dueOn?: string; reminders?: string[] };
  invoiceDraft: Sold;
  quote: Sold & {
    state: 'draft' | 'sent' | 'accepted' | 'declined';
    invoiced: boolean;
    validUntil: string | null;
    /** Of the page on which the client answers it. */
    key: string;
    /** The ticket with which it went. */
    ticketId: string | null;
    mailboxId: string | null;
    to: string | null;
    answer: { kind: (typeof QUOTE_ANSWERS)[number]; note: string | null; isTold: boolean } | null;
  };
  payment: {
    receivedOn: string;
    amountMinor: number;
    currency: string;
    invoiceNumber: string;
    voided: boolean;
  };
  email: { email: CrmPreparedEmail; outcome: CrmEmailOutcome | null };
  ticket: CrmTicket;
  /** Somebody's own. */
  calendar: {
    userId: string;
    provider: 'google' | 'microsoft' | 'icloud' | 'zoom';
    label: string;
    status: 'ok' | 'attention';
  };
  /** Something that was done under a key: what the answer was, and what it changed. */
  deed: { answer: object; changes: Change[]; takenBack: boolean };
  /** The CRM's own Halvo Qimo. `joined`: it shares its profile with Halvo Varno. */
  qimo: CrmQimo & { joined: boolean };
};
export type Kind = keyof Contents;
export type Kept<Of extends Kind> = Contents[Of] & { id: string; company: string; clientId: string | null };

type Row = { id: string; company: string; clientId: string | null; content: string };

/** Tickets tell themselves whose they are: that changes. */
const asKept = <Of extends Kind>({ content, ...row }: Row): Kept<Of> => ({
  ...row,
  ...(JSON.parse(content) as Contents[Of]),
});

const columns = sql`id, company, clientId, content`;

export const recordsWhere = <Of extends Kind>(kind: Of, which: Sql): Kept<Of>[] =>
  all<Row>(sql`select ${columns} from standInCrm where kind = ${kind} and ${which}`).map(asKept<Of>);

export const recordsOf = <Of extends Kind>(kind: Of, company: string): Kept<Of>[] =>
  recordsWhere(kind, sql`company = ${company} order by content ->> 'name', id`);

export const ofClient = <Of extends Kind>(kind: Of, clientId: string): Kept<Of>[] =>
  recordsWhere(kind, sql`clientId = ${clientId}`);

export function record<Of extends Kind>(kind: Of, id: string, company?: string): Kept<Of> | undefined {
  const here = company === undefined ? sql`true` : sql`company = ${company}`;
  const row = get<Row>(
    sql`select ${columns} from standInCrm where kind = ${kind} and id = ${id.toLowerCase()} and ${here}`,
  );
  return row && asKept<Of>(row);
}

type Place = { id?: string; company: string; clientId?: string | null; onceAs?: string | null };

/** Part of a write. Answers its id. */
export function keep<Of extends Kind>(kind: Of, content: Contents[Of], place: Place): string {
  const { id = randomUUID(), ...where } = place;
  insert('standInCrm', { id, kind, ...where, content: JSON.stringify(content) });
  return id;
}

/** What was made with the key before. */
export const madeAs = (company: string, onceAs: string | null): string | undefined =>
  get<{ id: string }>(sql`select id from standInCrm where company = ${company} and onceAs = ${onceAs}`)?.id;

/** Part of a write. */
export function changeRecord<Of extends Kind>(kind: Of, id: string, change: Partial<Contents[Of]>): void {
  const row = get<Row>(sql`select ${columns} from standInCrm where kind = ${kind} and id = ${id}`);
  if (row) {
    const content = { ...(JSON.parse(row.content) as object), ...change };
    update('standInCrm', { content: JSON.stringify(content) }, sql`id = ${id}`);
  }
}

/** The page of a record there. */
export function pageOf(kind: Kind, { id, clientId }: { id: string; clientId?: string | null }): string {
  const clients = `${localSite('crm')}/halvo-crm/clients`;
  if (kind === 'client') return `${clients}/${id}`;
  // A task may be for nobody.
  return clientId ? `${clients}/${clientId}#${id}` : clients;
}

const folder = () => join(settings.data, 'halvo-crm');
export const contentPath = (id: string): string => join(folder(), id);

export async function keepContent(id: string, content: Uint8Array): Promise<void> {
  await mkdir(folder(), { recursive: true });
  await writeFile(contentPath(id), content);
}

export const money = (minor: number, currency: string): string =>
  moneyWith(new Intl.NumberFormat('en', { style: 'currency', currency }), minor);
