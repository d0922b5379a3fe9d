/**
 * What Halvo Qimo does with tickets and messages. Each room has its tables and routes, and the roads on which it asks the AI
 * engine (`engine-roads.ts`).
 *
 * asks/            somebody says what should happen to tickets: answering.ts
 * drafting/        one ticket: write-draft.ts, ticket-help.ts; subjects and signatures
 * quick-replies/   up to three answers above an empty box: suggesting.ts
 * review/          what waits for a decision: review.ts puts the kinds together
 * checkins/        what Halvo Qimo writes on Mondays for those who run the team
 */
import type { Domain } from '#server/core/domain.ts';
import { outcomeTables } from './asks/answering.ts';
import { askRoutes } from './asks/ask-routes.ts';
import { habitTables } from './asks/habits.ts';
import { batchTables } from './asks/reply-batches.ts';
import { checkinRoutes } from './checkins/checkin-routes.ts';
import { checkinTables, titleOfCheckin } from './checkins/checkins.ts';
import { beginWeeks, writeDemoCheckin } from './checkins/weekly.ts';
import { fileLater, ticketHelpRoutes } from './drafting/ticket-help.ts';
import { emailWordRoutes } from './drafting/words-for-emails.ts';
import { writeDemoReplies } from './quick-replies/demo.ts';
import { quickReplyCountTables, writeOutcomes } from './quick-replies/outcomes.ts';
import { prefsTables } from './quick-replies/prefs.ts';
import { quickReplyRoutes } from './quick-replies/quick-reply-routes.ts';
import { beginCounting, usualReplyTables } from './quick-replies/usual-replies.ts';
import { dismissalTables } from './review/dismissals.ts';
import { reviewRoutes } from './review/review-routes.ts';

export const domain: Domain = {
  name: 'ai',
  after: ['qimo', 'tickets', 'chat', 'notifications'],
  tables: {
    ...outcomeTables,
    ...habitTables,
    ...batchTables,
    ...prefsTables,
    ...usualReplyTables,
    ...quickReplyCountTables,
    ...dismissalTables,
    ...checkinTables,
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
    'reviewDismissals',
    'checkins',
    'checkinMoves',
  ],
  demo: () => {
    writeDemoReplies();
    writeDemoCheckin();
  },
  newsTitles: { checkin: titleOfCheckin },
  fileTicket: fileLater,
  start: () => {
    beginCounting();
    beginWeeks();
    return writeOutcomes;
  },
  routes: [
    ...askRoutes,
    ...ticketHelpRoutes,
    ...emailWordRoutes,
    ...quickReplyRoutes,
    ...reviewRoutes,
    ...checkinRoutes,
  ],
};
