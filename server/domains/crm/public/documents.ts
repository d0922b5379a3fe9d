/** Documents in the CRM, as far as the person may see them there. */
import { type CrmDocument, type CrmDocumentSearch, crmDocumentsRule } from '#shared/rules/crm-documents.ts';
import { fetchFromCrm } from './ask.ts';
import { type Asking, askCrmFor, byPerson } from './for-person.ts';
import { needLink } from './link.ts';

export const findDocuments = (
  person: Asking,
  search: CrmDocumentSearch,
): Promise<{ data: CrmDocument[]; more: boolean }> =>
  askCrmFor(person, 'POST', 'documents/search', { body: search, answer: crmDocumentsRule });

/** Nothing when there is no such document (any more). */
export async function documentWithId(person: Asking, id: string): Promise<CrmDocument | undefined> {
  const { data } = await askCrmFor(person, 'POST', 'documents/with-ids', {
    body: { ids: [id] },
    answer: crmDocumentsRule,
    insists: true,
  });
  return data.find((document) => document.id.toLowerCase() === id.toLowerCase());
}

export const documentContent = (person: Asking, id: string): Promise<Uint8Array> =>
  fetchFromCrm(needLink(person.organizationId), `documents/${id}/file`, byPerson(person));
