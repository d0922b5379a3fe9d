/*
 * Looks for files in two places, the app's own index and the CRM, and answers them as one list.
 * With a file id it looks up that one file alone, in the CRM or among the files of messages.
 * Otherwise both are searched with the same limit, then sorted together and cut. CRM documents
 * first take the shape of the other files, so that whoever reads the list need not tell them
 * apart.
 */
import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import { documentWithId, findDocuments } from '#server/domains/crm/public/documents.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import type { CrmDocument, CrmDocumentSearch } from '#shared/rules/crm-documents.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { fileSearchLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { type FileSearch, findFile, findFiles } from '../searching/find.ts';
import { type FoundFile, sortOf } from '../searching/parts.ts';

type Found = LookupData<'files.search'>;

/** Files of e-mails, of team chat and of the CRM. */
export async function searchFiles(member: Member, search: FileSearch, zone: string): Promise<Found> {
  const { fileId, place, limit } = search;
  if (fileId !== undefined) {
    const file = place === 'crm' ? await documentOf(member, fileId) : findFile(member, fileId, zone);
    return { hits: file ? [file] : [], more: false, unread: 0 };
  }
  // Asked before the index is searched, and awaited only after it, so that the CRM can answer in
  // the meantime.
  const asked = inCrm(member, search);
  const own = place === 'crm' ? { ...NOTHING, unread: 0 } : findFiles(member, search, zone);
  const documents = await asked;
  // A match in the name, also `both`, comes before one that is only inside; then the later day
  // wins. Equal ones keep their order, own files before documents.
  const all = [...own.hits, ...documents.hits].toSorted(
    (one, other) =>
      Number(one.matched === 'inside') - Number(other.matched === 'inside') ||
      (one.on < other.on ? 1 : one.on > other.on ? -1 : 0),
  );
  // Each side may fill the limit alone: with a limit of 10, 7 own files and 6 documents make 13,
  // so 10 are answered and `more` is true.
  return {
    hits: all.slice(0, limit),
    more: own.more || documents.more || all.length > limit,
    unread: own.unread,
  };
}

/** Without a word about the CRM where it is not connected, does not answer or does not know the person: the other files are found. */
async function inCrm(member: Member, search: FileSearch): Promise<Pick<Found, 'hits' | 'more'>> {
  const { place, way, sort, words, from, to, clientId, limit } = search;
  // Documents have no `way`, so a search for sent or received files leaves the CRM out unless it
  // is named as the place.
  const isMeant = place === 'crm' || (place === null && way === null);
  // A sort that the CRM does not tell apart ends in nothing below; passed on as null, it would
  // drop the filter and bring documents of other sorts.
  const kind = SORTS.find((one) => one === sort) ?? null;
  if (!isMeant || (sort !== null && kind === null) || !linkOf(member.organizationId)) return NOTHING;
  try {
    const { data, more } = await findDocuments(member, { words, from, to, sort: kind, clientId, limit });
    return { hits: data.map(asFound), more };
  } catch (error) {
    // Whoever asked for the CRM alone must learn why nothing came. Errors other than a refusal are
    // passed on in both cases.
    if (!(error instanceof Refusal) || place === 'crm') throw error;
    return NOTHING;
  }
}

const NOTHING = { hits: [], more: false };
/** Those that the CRM tells apart. */
const SORTS: readonly CrmDocumentSearch['sort'][] = ['pdf', 'picture', 'document', 'sheet', 'slides', 'text'];

async function documentOf(member: Member, id: string): Promise<FoundFile | undefined> {
  const document = await documentWithId(member, id);
  return document && asFound(document);
}

const asFound = ({ id, name, on, client, matched, fromPicture, line }: CrmDocument): FoundFile => ({
  fileId: id,
  place: 'crm',
  name: shorten(name, limits.name),
  sort: sortOf(kindFromName(name)),
  on,
  way: null,
  who: null,
  where: null,
  client: client && { id: client.id, name: shorten(client.name, 160) },
  ticketId: null,
  matched,
  fromPicture,
  line: line && shorten(line, limits.line),
});
