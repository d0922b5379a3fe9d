/**
 * Halvo Qimo in the chats of the organizations' websites.
 *
 * flows.ts       the steps that it takes visitors through, which the team draws up
 * knowledge.ts   what it knows besides
 */

import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { flowRoutes, flowTables } from './flows.ts';
import { knowledgeRoutes, knowledgeTables } from './knowledge.ts';

export const domain: Domain = {
  name: 'live-chat-qimo',
  after: ['people'],
  tables: { ...flowTables, ...knowledgeTables },
  routes: [...flowRoutes, ...knowledgeRoutes],
  exports: {
    'Live chat steps': ({ organizationId }) =>
      sql`select version, tree, savedAt from chatFlows where organizationId = ${organizationId} order by version`,
    'Live chat answers': ({ organizationId }) =>
      sql`select kind, title, body, price from chatKnowledge where organizationId = ${organizationId} order by position`,
  },
};
