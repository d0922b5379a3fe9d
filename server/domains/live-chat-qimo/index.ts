/**
 * Halvo Qimo in the chats of the organizations' websites.
 *
 * flows.ts       the steps that it takes visitors through, which the team draws up; walk.ts: how
 * knowledge.ts   what it knows besides; answering.ts: how it answers from that; small-talk.ts: what needs no answer from there
 * talk.ts        its part in a chat
 */
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { flowRoutes, flowTables } from './flows.ts';
import { knowledgeRoutes, knowledgeTables } from './knowledge.ts';
import { allAnswered, answerAllOwed, handChatsOver, takeVisitorWords, talkTables } from './talk.ts';

export const domain: Domain = {
  name: 'live-chat-qimo',
  after: ['live-chat', 'qimo'],
  tables: { ...flowTables, ...knowledgeTables, ...talkTables },
  start: () => {
    answerAllOwed();
    return () => {};
  },
  settled: allAnswered,
  takeVisitorWords,
  qimoSwitched: handChatsOver,
  routes: [...flowRoutes, ...knowledgeRoutes],
  notExported: ['chatTalks'],
  exports: {
    'Live chat steps': ({ organizationId }) =>
      sql`select version, tree, savedAt from chatFlows where organizationId = ${organizationId} order by version`,
    'Live chat answers': ({ organizationId }) =>
      sql`select kind, title, body, price from chatKnowledge where organizationId = ${organizationId} order by position`,
  },
};
