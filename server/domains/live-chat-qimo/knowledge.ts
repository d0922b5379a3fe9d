/** What Halvo Qimo knows when it answers a website's visitors: the team's own questions with their answers, and its prices. */
import { randomUUID } from 'node:crypto';
import { all, insert, run, sql, whenWritten, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { type Fit, wordSearch } from '#server/domains/qimo/public/word-search.ts';
import type { KnowledgeRow } from '#shared/records/live-chat-assistant.ts';
import { type KnowledgeItem, liveChatKnowledgeRule } from '#shared/rules/live-chat.ts';

export const knowledgeTables = {
  'what Halvo Qimo knows for website chats': `
  create table chatKnowledge (
    organizationId text not null references organizations on delete cascade,
    id text not null,
    position integer not null,
    kind text not null,                       -- qa, price
    title text not null,
    body text not null,
    price text,
    primary key (organizationId, id)
  ) strict, without rowid;`,
};

/** 200 answers of 4,000 characters each, in whatever script. */
const MOST_BYTES = 4_000_000;

export const knowledgeRoutes = [
  route('GET', '/live-chat/knowledge', { can: 'varno.manage' }, ({ member }) => ({
    items: knowledgeOf(member.organizationId),
  })),
  route(
    'PUT',
    '/live-chat/knowledge',
    { can: 'varno.manage', body: liveChatKnowledgeRule, maxBytes: MOST_BYTES },
    ({ member, body }) =>
      write(() => {
        saveKnowledge(member.organizationId, body.items);
        return { items: knowledgeOf(member.organizationId) };
      }),
  ),
];

const knowledgeOf = (organizationId: string): KnowledgeRow[] =>
  all(
    sql`select id, kind, title, body, price from chatKnowledge
        where organizationId = ${organizationId} order by position`,
  );

/** Part of a write: these rows take the place of all others. */
function saveKnowledge(organizationId: string, items: readonly KnowledgeItem[]): void {
  const rows = items.map((item) => ({ ...item, id: item.id ?? randomUUID() }));
  if (new Set(rows.map(({ id }) => id)).size < rows.length) {
    throw new Refusal(422, 'invalid', 'Two rows are the same one.', ['items']);
  }
  run(sql`delete from chatKnowledge where organizationId = ${organizationId}`);
  rows.forEach((row, position) => insert('chatKnowledge', { organizationId, position, ...row }));
  whenWritten(() => searches.delete(organizationId));
}

export type KnowledgeSearch = (question: string) => Fit<KnowledgeRow>[];

/** Made of all words that an organization wrote, so each is kept until they change. */
const searches = new Map<string, KnowledgeSearch>();
const MOST_SEARCHES = 50;
/** What an answer is about stands at its beginning. */
const READ_OF_ANSWER = 800;

/** Finds the rows that fit what a visitor asks. */
export function searchOfKnowledge(organizationId: string): KnowledgeSearch {
  const search =
    searches.get(organizationId) ??
    wordSearch(knowledgeOf(organizationId), ({ title, body }) => [
      [title, 2],
      [body.slice(0, READ_OF_ANSWER), 1],
    ]);
  // The one used last stands last.
  searches.delete(organizationId);
  searches.set(organizationId, search);
  const [oldest] = searches.keys();
  if (searches.size > MOST_SEARCHES && oldest !== undefined) searches.delete(oldest);
  return search;
}
