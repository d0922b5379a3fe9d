/**
 * What Halvo Qimo does with tickets and messages. Each room has its tables and routes, and the roads on which it asks the AI
 * engine (`engine-roads.ts`).
 */
import type { Domain } from '#server/core/domain.ts';

export const domain: Domain = {
  name: 'ai',
  after: ['qimo', 'tickets', 'chat'],
  tables: {},
  notExported: [],
  routes: [],
};
