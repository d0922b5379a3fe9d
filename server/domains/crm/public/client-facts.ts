/** What the CRM knows of a client, and what people note there. `onceAs`: the same with every attempt. */
import {
  type CrmClientFacts,
  type CrmDone,
  type CrmNamedClient,
  crmClientFactsRule,
  crmDoneRule,
  crmNamedClientsRule,
} from '#shared/rules/crm-work.ts';
import type { ClientType } from '#shared/vocabulary/sibbo.ts';
import { type Asking, askCrmFor } from './for-person.ts';

export async function clientsNamed(person: Asking, words: string): Promise<CrmNamedClient[]> {
  const { data } = await askCrmFor(person, 'GET', 'clients/named', {
    query: { words },
    answer: crmNamedClientsRule,
  });
  return data;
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
