/**
 * What Halvo Qimo does with tickets and messages. Each room has its tables and routes, and the roads on which it asks the AI
 * engine (`engine-roads.ts`).
 *
 * asks/   somebody says what should happen to tickets: answering.ts
 */
import type { Domain } from '#server/core/domain.ts';
import { outcomeTables } from './asks/answering.ts';
import { askRoutes } from './asks/ask-routes.ts';
import { habitTables } from './asks/habits.ts';

export const domain: Domain = {
  name: 'ai',
  after: ['qimo', 'tickets', 'chat'],
  tables: { ...outcomeTables, ...habitTables },
  notExported: ['askOutcomes', 'habits', 'habitLooks'],
  routes: [...askRoutes],
};
