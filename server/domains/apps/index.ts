/**
 * Other tools that a team connects: they post into channels, hear what happens and answer "/" commands.
 *
 * apps.ts        the apps themselves
 * webhooks.ts    addresses that post into a channel
 * events.ts      what apps hear of; event-data.ts has what they are told
 * commands.ts    commands of apps; running.ts asks the app, answers.ts takes what it says
 */
import { all, run, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { answerRoutes } from './answers.ts';
import { appRoutes, tellOfApps } from './apps.ts';
import { appCommands, commandRoutes } from './commands.ts';
import { tellAppsOfApproval, tellAppsOfMessage, tellAppsOfTicket } from './events.ts';
import { runningRoutes } from './running.ts';
import { appTables } from './tables.ts';
import { webhookRoutes } from './webhooks.ts';

export const domain: Domain = {
  name: 'apps',
  after: ['chat'],
  tables: appTables,
  notExported: ['appChannels', 'appWebhooks', 'commandRuns', 'lateAnswers'],
  exports: {
    Apps: ({ organizationId }) =>
      sql`select name, description, ${memberName(sql`createdById`)} as addedBy, createdAt, eventsUrl, events
          from apps where organizationId = ${organizationId} order by createdAt`,
    'App commands': ({ organizationId }) =>
      sql`select apps.name as app, appCommands.name as command, appCommands.description, usageHint, url
          from appCommands join apps on apps.id = appId where apps.organizationId = ${organizationId}
          order by app, command`,
  },
  appCommands,
  takeMessage: tellAppsOfMessage,
  takeTicketEvent: tellAppsOfTicket,
  atEnd: {
    approval: tellAppsOfApproval,
    // Whoever is in it can choose it for an app again.
    conversationAccess: ({ conversationId, closed }) => {
      const ended = closed
        ? all<{ organizationId: string }>(
            sql`delete from appChannels where conversationId = ${conversationId} returning organizationId`,
          )
        : [];
      ended.slice(0, 1).forEach(tellOfApps);
    },
    organization: ({ organizationId }) => {
      run(sql`delete from appWebhooks where organizationId = ${organizationId}`);
      run(sql`delete from commandRuns where organizationId = ${organizationId}`);
    },
  },
  routes: [...appRoutes, ...webhookRoutes, ...commandRoutes, ...runningRoutes, ...answerRoutes],
};
