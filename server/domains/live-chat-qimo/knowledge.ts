/** What Halvo Qimo knows when it answers a website's visitors: the team's own questions with their answers, and its prices. */
import { randomUUID } from 'node:crypto';
import { all, insert, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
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

export const knowledgeOf = (organizationId: string): KnowledgeRow[] =>
  all(
    sql`select id, kind, title, body, price from chatKnowledge
        where organizationId = ${organizationId} order by position`,
  );

/** Part of a write: these rows take the place of all others. */
export function saveKnowledge(organizationId: string, items: readonly KnowledgeItem[]): void {
  const rows = items.map((item) => ({ ...item, id: item.id ?? randomUUID() }));
  if (new Set(rows.map(({ id }) => id)).size < rows.length) {
    throw new Refusal(422, 'invalid', 'Two rows are the same one.', ['items']);
  }
  run(sql`delete from chatKnowledge where organizationId = ${organizationId}`);
  rows.forEach((row, position) => insert('chatKnowledge', { organizationId, position, ...row }));
}
