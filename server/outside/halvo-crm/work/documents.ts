/*
 * Answers two searches over a company's documents, by words with filters and by ids. Both routes
 * take the company from the caller and check the body before they read records, and both answer in
 * the shape that asFound gives. The word search sends each document through withWords, which drops
 * it or says where the words stood, and filters by day, kind and client afterwards. The cut to the
 * limit comes last, so that more can tell whether anything was left out.
 */
import { Hono } from 'hono';
import { type CrmDocument, crmDocumentIdsRule, crmDocumentSearchRule } from '#shared/rules/crm-documents.ts';
import { kindFromName, kindGroup } from '#shared/vocabulary/files.ts';
import { nameOfClient } from '../clients.ts';
import { type Kept, pageOf, recordsOf } from '../records.ts';
import { type Caller, checked, personOf } from '../requests.ts';

export const documentWork = new Hono<Caller>();

documentWork.post('/documents/search', async (c) => {
  const { company } = personOf(c);
  const { words, from, to, sort, clientId, limit } = checked(crmDocumentSearchRule, await c.req.json());
  const wanted = words.toLowerCase().split(/\s+/);
  const found = recordsOf('document', company)
    .flatMap((document) => withWords(document, wanted))
    .filter(({ name, on, client }) => {
      const group = kindGroup(kindFromName(name));
      return (
        (!from || on >= from) &&
        (!to || on <= to) &&
        (!sort || group === sort || (sort === 'document' && group === 'text')) &&
        (!clientId || client?.id === clientId.toLowerCase())
      );
    });
  return c.json({ data: found.slice(0, limit), more: found.length > limit });
});

documentWork.post('/documents/with-ids', async (c) => {
  const { company } = personOf(c);
  const { ids } = checked(crmDocumentIdsRule, await c.req.json());
  // Ids that match no document of this company are left out without an error, and a repeated id
  // yields one document. The answer follows the order of recordsOf, not that of the ids asked for.
  const wanted = new Set(ids.map((id) => id.toLowerCase()));
  const found = recordsOf('document', company).filter(({ id }) => wanted.has(id));
  return c.json({ data: found.map(asFound), more: false });
});

/** Nothing where some of the words stand neither in its name nor in the document. */
function withWords(document: Kept<'document'>, words: readonly string[]): CrmDocument[] {
  const found = asFound(document);
  const called = `${found.name} ${found.client?.name ?? ''}`.toLowerCase();
  // Words missing from the file and client names must all stand in the text, though not on the
  // same line. With "lease garden" and a file called Lease.pdf, only "garden" is left over: one of
  // two, so matched becomes "both" and line is the first line with "garden". Had neither word been
  // in the names, it would be "inside". An empty word is part of every string, so it never gets
  // this far.
  const others = words.filter((word) => !called.includes(word));
  if (others.length === 0) return [found];
  const lines = (document.text ?? '').split('\n');
  const lineWith = (word: string) => lines.find((line) => line.toLowerCase().includes(word));
  if (!others.every(lineWith)) return [];
  const matched = others.length < words.length ? 'both' : 'inside';
  return [{ ...found, matched, line: lineWith(others[0] ?? '') ?? null }];
}

const asFound = (document: Kept<'document'>): CrmDocument => ({
  id: document.id,
  name: document.fileName,
  on: document.on ?? '2026-01-01',
  url: pageOf('document', document),
  client: nameOfClient(document.clientId),
  matched: 'name',
  fromPicture: false,
  line: null,
});
