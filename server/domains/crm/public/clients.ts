/** Clients of the CRM: those who have an address, searches of people, and what there is of one client. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import {
  type CrmRecord,
  type CrmSearch,
  type CrmSummary,
  crmRecordRule,
  crmRecordsRule,
  crmSummaryRule,
} from '#shared/rules/crm-exchange.ts';
import type { CLIENT_KINDS } from '#shared/vocabulary/crm.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { askCrm } from './ask.ts';
import { linkOf, needLink } from './link.ts';

/** As tickets and forms keep it. */
export type Client = { id: string; name: string; url: string };

/** The CRM has longer names than forms take. */
const LONGEST_NAME = 160;

export const asClient = ({ id, title, url }: Pick<CrmRecord, 'id' | 'title' | 'url'>): Client => ({
  id: id.toLowerCase(),
  name: title.slice(0, LONGEST_NAME).toWellFormed().trim() || '?',
  url,
});

/** Whom people were offered lately: what they choose comes back as an id alone. */
const offered = new Map<string, Client>();
const MOST_OFFERED = 2000;

function offer(organizationId: string, client: Client): Client {
  offered.set(`${organizationId} ${client.id}`, client);
  const [oldest] = offered.keys();
  if (offered.size > MOST_OFFERED && oldest !== undefined) offered.delete(oldest);
  return client;
}

/** Without a name when that has been forgotten; tickets then ask for it. */
export const chosenClient = (
  organizationId: string,
  id: string,
): Pick<Client, 'id'> & { name: string | null; url: string | null } =>
  offered.get(`${organizationId} ${id.toLowerCase()}`) ?? { id: id.toLowerCase(), name: null, url: null };

const WORDS = { most: 8, longest: 60 };

/** What people type, as the CRM searches for it. */
const wordsOf = (typed: string): string[] =>
  typed
    .trim()
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, WORDS.most)
    .map((word) => word.slice(0, WORDS.longest).toWellFormed());

/** Records of the CRM, as far as the person may see them there. */
export async function searchCrm(
  { organizationId, userId }: Pick<Member, 'organizationId' | 'userId'>,
  search: Omit<CrmSearch, 'byUserId'>,
  { insists = false } = {},
): Promise<CrmRecord[]> {
  const { data } = await askCrm(needLink(organizationId), 'POST', 'search', {
    body: { ...search, byUserId: userId },
    answer: crmRecordsRule,
    insists,
  });
  return data;
}

const MOST_FOUND = 50;

/** What somebody typed into a field for clients, their name or their address. `insists`: they pressed a button for it. */
export async function findClients(
  member: Pick<Member, 'organizationId' | 'userId'>,
  typed: string,
  options?: { insists: boolean },
): Promise<(Client & { emails: readonly string[] })[]> {
  const found = await searchCrm(member, { words: wordsOf(typed), kinds: ['client'] }, options);
  return found.slice(0, MOST_FOUND).map((record) => ({
    ...offer(member.organizationId, asClient(record)),
    emails: record.emails ?? [],
  }));
}

/** Nothing when the CRM has no such client (any more). */
export async function clientWithId(
  member: Pick<Member, 'organizationId' | 'userId'>,
  clientId: string,
): Promise<Client | undefined> {
  const found = await searchCrm(member, { words: [], kinds: ['client'], clientId }, { insists: true });
  const record = found.find(({ id }) => id.toLowerCase() === clientId.toLowerCase());
  return record && asClient(record);
}

/** A client's invoices, quotes, jobs and payments, as far as the person may see them there. */
export const clientSummary = (
  { organizationId, userId: byUserId }: Pick<Member, 'organizationId' | 'userId'>,
  clientId: string,
  { insists = false } = {},
): Promise<CrmSummary> =>
  askCrm(needLink(organizationId), 'GET', `clients/${clientId}/summary`, {
    query: { byUserId },
    answer: crmSummaryRule,
    insists,
  });

type NewClient = { name: string; kind?: (typeof CLIENT_KINDS)[number]; email: string | null };

/** `clientKey`: the same with every attempt, so that there is one client in the end. */
export async function addClient(
  { organizationId, userId: byUserId }: Pick<Member, 'organizationId' | 'userId'>,
  { kind = 'person', ...client }: NewClient,
  clientKey: string,
): Promise<Client> {
  const record = await askCrm(needLink(organizationId), 'POST', 'clients', {
    body: { ...client, kind, byUserId },
    answer: crmRecordRule,
    onceAs: clientKey,
    insists: true,
  });
  return asClient(record);
}

/** Asks which clients have the address. */
export async function lookUpAddress(
  organizationId: string,
  email: string,
  { insists = true } = {},
): Promise<Client[]> {
  const { data } = await askCrm(needLink(organizationId), 'POST', 'clients/lookup', {
    body: { emails: [email] },
    answer: crmRecordsRule,
    insists,
  });
  return data.filter(({ kind }) => kind === 'client').map(asClient);
}

/** Part of a write. */
export function keepLookup(organizationId: string, email: string, clients: readonly Client[]): void {
  if (!linkOf(organizationId)) return;
  run(
    sql`insert into crmLookups values (${organizationId}, ${email}, ${JSON.stringify(clients)}, ${now()})
        on conflict do update set clients = excluded.clients, at = excluded.at`,
  );
}

const LOOKUP_LASTS_MS = DAY_MS;

/** Who has the address, as it was known last. `isOld`: it is time to ask again. */
export function knownClients(
  organizationId: string,
  email: string | null | undefined,
): { clients: Client[]; isOld: boolean } {
  const row = get<{ clients: string; at: string }>(
    sql`select clients, at from crmLookups where organizationId = ${organizationId} and email = ${email?.toLowerCase()}`,
  );
  return {
    clients: JSON.parse(row?.clients ?? '[]') as Client[],
    isOld: !row || row.at < fromNow(-LOOKUP_LASTS_MS),
  };
}
