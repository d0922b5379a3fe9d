/**
 * What Halvo Qimo does with tickets and messages. Each room has its tables and routes, and the roads on which it asks the AI
 * engine (`engine-roads.ts`).
 *
 * asks/            somebody says what should happen to tickets: answering.ts
 * drafting/        one ticket: write-draft.ts, ticket-help.ts; subjects and signatures
 * quick-replies/   up to three answers above an empty box: suggesting.ts
 * assigning/       new tickets that nobody got go to the person they are for: giving-out.ts
 * auto-drafts/     reply drafts that nobody asked for
 * setup/           an inbox set up in somebody's own words: setups.ts, applying.ts
 * profile/         what the team tells of its business, shared with the CRM's Halvo Qimo
 * review/          what waits for a decision: review.ts puts the kinds together
 * checkins/        what Halvo Qimo writes on Mondays for those who run the team
 */
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { noteCrmQimo } from '#server/domains/qimo/public/access.ts';
import { outcomeTables } from './asks/answering.ts';
import { askRoutes } from './asks/ask-routes.ts';
import { habitTables } from './asks/habits.ts';
import { batchTables } from './asks/reply-batches.ts';
import { assignRoutes, assignTables, handlesIn } from './assigning/assign-routes.ts';
import { findSomebody, giveOutSwitched } from './assigning/giving-out.ts';
import { draftSoon, draftsSwitched, untoldDraftTables } from './auto-drafts/drafting-by-itself.ts';
import { checkinRoutes } from './checkins/checkin-routes.ts';
import { checkinTables, titleOfCheckin } from './checkins/checkins.ts';
import { beginWeeks, writeDemoCheckin } from './checkins/weekly.ts';
import { fileLater, ticketHelpRoutes } from './drafting/ticket-help.ts';
import { emailWordRoutes } from './drafting/words-for-emails.ts';
import { profileRoutes } from './profile/business-profile.ts';
import { askAfterQimo } from './profile/crm-qimo.ts';
import { profileTables } from './profile/kept-profile.ts';
import { writeDemoReplies } from './quick-replies/demo.ts';
import { quickReplyCountTables, writeOutcomes } from './quick-replies/outcomes.ts';
import { prefsTables } from './quick-replies/prefs.ts';
import { quickReplyRoutes } from './quick-replies/quick-reply-routes.ts';
import { beginCounting, usualReplyTables } from './quick-replies/usual-replies.ts';
import { dismissalTables } from './review/dismissals.ts';
import { reviewRoutes } from './review/review-routes.ts';
import { setupRoutes } from './setup/setup-routes.ts';
import { setupTables } from './setup/setups.ts';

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
    ...assignTables,
    ...untoldDraftTables,
    ...profileTables,
    ...setupTables,
    ...dismissalTables,
    ...checkinTables,
  },
  exports: {
    'What people handle': ({ organizationId }) =>
      sql`select ${memberName(sql`membershipId`)} as person, handles
          from personHandles join members on members.id = membershipId where organizationId = ${organizationId}`,
    'Business profile': ({ organizationId }) =>
      sql`select key as about, value as words from businessProfiles, json_each(profile)
          where organizationId = ${organizationId}`,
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
    'assignOffers',
    'untoldDrafts',
    'qimoSetups',
    'reviewDismissals',
    'checkins',
    'checkinMoves',
  ],
  demo: () => {
    writeDemoReplies();
    writeDemoCheckin();
  },
  personHandles: handlesIn,
  newsTitles: { checkin: titleOfCheckin },
  fileTicket: fileLater,
  customerWrote: draftSoon,
  nobodyTook: findSomebody,
  qimoSwitched: (organizationId, switches) => {
    giveOutSwitched(organizationId, switches);
    draftsSwitched(organizationId, switches);
  },
  crmConnected: askAfterQimo,
  atEnd: { crmLink: ({ organizationId }) => noteCrmQimo(organizationId, null) },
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
    ...assignRoutes,
    ...profileRoutes,
    ...setupRoutes,
    ...reviewRoutes,
    ...checkinRoutes,
  ],
};
