/**
 * An organization as a whole: its details, everything of it as one ZIP, and its end.
 *
 * details.ts   what it is called and how it is reached
 * exporting/   exports.ts: what an Owner asks for; making.ts has a thread make one after the other, which write-export.ts does
 * deletion.ts  nobody gets in any more, and nothing goes out
 * erasing/     a month later all its records go, a few at a time, in a thread of their own
 */
import type { Domain } from '#server/core/domain.ts';
import { deletionRoutes } from './deletion.ts';
import { detailsRoutes } from './details.ts';
import { endExportsOf, exportRoutes } from './exporting/exports.ts';
import { exportTables } from './exporting/kept-exports.ts';
import { startMakingExports } from './exporting/making.ts';

export const domain: Domain = {
  name: 'organizations',
  after: ['people'],
  tables: exportTables,
  notExported: ['exports'],
  start: startMakingExports,
  atEnd: { organization: ({ organizationId }) => endExportsOf(organizationId) },
  routes: [...detailsRoutes, ...exportRoutes, ...deletionRoutes],
};
