/** What the CRM knows of a client, and what people note there. `onceAs`: the same with every attempt. */
import {
  type CrmClientFacts,
  type CrmDone,
  type CrmNamedClient,
  crmClientFactsRule,
  crmDoneRule,
  crmNamedClientsRule,
} from '#shared/rules/crm-work.ts';
import { shorten } from '#shared/texts/shorten.ts';
import type { ClientType } from '#shared/vocabulary/sibbo.ts';
import { type Asking, askCrmFor } from './for-person.ts';

const LONGEST_WORDS = 120;

/** Two of one name have their addresses beside it, or nobody could tell who is who. */
export async function clientsNamed(
  person: Asking,
  words: string,
  { insists = false } = {},
): Promise<CrmNamedClient[]> {
  const { data } = await askCrmFor(person, 'GET', 'clients/named', {
    query: { words: words.slice(0, LONGEST_WORDS).toWellFormed() },
    answer: crmNamedClientsRule,
    insists,
  });
  const names = Map.groupBy(data, ({ name }) => name.toLowerCase());
  return data.map((client) => {
    const { name, emails } = client;
    const isShared = (names.get(name.toLowerCase())?.length ?? 0) > 1;
    const [email] = emails;
    return isShared && email ? { ...client, name: `${shorten(name, 90)} (${shorten(email, 60)})` } : client;
  });
}

const LONGEST_NAME = 160;

/** The client as a card names them, on which somebody decides what happens to this one and no other. */
export async function clientForCard(
  person: Asking,
  clientId: string,
  options?: { insists: boolean },
): Promise<{ client: { id: string; name: string }; emails: readonly string[] }> {
  const { id, name, emails } = await clientFacts(person, clientId, options);
  const namesakes = await clientsNamed(person, name, options);
  const told = namesakes.find((one) => one.id === id)?.name ?? name;
  return { client: { id, name: shorten(told, LONGEST_NAME) }, emails };
}

/** `insists`: it is worth the time, since somebody wants something done. */
export const clientFacts = (
  person: Asking,
  clientId: string,
  { insists = false } = {},
): Promise<CrmClientFacts> =>
  askCrmFor(person, 'GET', `clients/${clientId}/facts`, { answer: crmClientFactsRule, insists });

export const addNote = (person: Asking, clientId: string, body: string, onceAs: string): Promise<CrmDone> =>
  askCrmFor(person, 'POST', `clients/${clientId}/notes`, {
    body: { body },
    onceAs,
    answer: crmDoneRule,
    insists: true,
  });

export const setClientType = (
  person: Asking,
  clientId: string,
  type: ClientType | null,
  onceAs: string,
): Promise<CrmDone> =>
  askCrmFor(person, 'PUT', `clients/${clientId}/type`, {
    body: { type },
    onceAs,
    answer: crmDoneRule,
    insists: true,
  });

/** What is missing stays as it is there. */
export const setContact = (
  person: Asking,
  clientId: string,
  contact: { phone?: string; email?: string },
  onceAs: string,
): Promise<CrmDone> =>
  askCrmFor(person, 'PUT', `clients/${clientId}/contact`, {
    body: contact,
    onceAs,
    answer: crmDoneRule,
    insists: true,
  });
