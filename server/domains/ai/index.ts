/**
 * What Halvo Qimo does with tickets and messages. Each room has its tables and routes, and the roads on which it asks the AI
 * engine (`engine-roads.ts`).
 *
 * asks/            somebody says what should happen to tickets: answering.ts
 * drafting/        one ticket: write-draft.ts, ticket-help.ts; subjects and signatures
 * quick-replies/   up to three answers above an empty box: suggesting.ts
 */
import type { Domain } from '#server/core/domain.ts';
import { outcomeTables } from './asks/answering.ts';
import { askRoutes } from './asks/ask-routes.ts';
import { habitTables } from './asks/habits.ts';
import { batchTables } from './asks/reply-batches.ts';
import { fileLater, ticketHelpRoutes } from './drafting/ticket-help.ts';
import { emailWordRoutes } from './drafting/words-for-emails.ts';
import { writeDemoReplies } from './quick-replies/demo.ts';
import { quickReplyCountTables, writeOutcomes } from './quick-replies/outcomes.ts';
import { prefsTables } from './quick-replies/prefs.ts';
import { quickReplyRoutes } from './quick-replies/quick-reply-routes.ts';
import { beginCounting, usualReplyTables } from './quick-replies/usual-replies.ts';

export const domain: Domain = {
  name: 'ai',
  after: ['qimo', 'tickets', 'chat'],
  tables: {
    ...outcomeTables,
    ...habitTables,
    ...batchTables,
    ...prefsTables,
    ...usualReplyTables,
    ...quickReplyCountTables,
  },
  notExported: [
    'askOutcomes',
    'habits',
    'habitLooks',
    'replyBatches',
    'replyBatchItems',
    'quickReplyPrefs',
    'usualReplies',
    'quickReplyCounts',
    'quickReplyReaders',
  ],
  demo: writeDemoReplies,
  fileTicket: fileLater,
  start: () => {
    beginCounting();
    return writeOutcomes;
  },
  routes: [...askRoutes, ...ticketHelpRoutes, ...emailWordRoutes, ...quickReplyRoutes],
};
