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
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { answerRoutes } from './answers.ts';
import { appRoutes, tellOfApps } from './apps.ts';
import { appCommands, commandRoutes } from './commands.ts';
import { tellAppsOfApproval, tellAppsOfMessage, tellAppsOfTicket } from './events.ts';
import { runningRoutes } from './running.ts';
import { appTables } from './tables.ts';
import { webhookRoutes } from './webhooks.ts';

/** Nobody chose it as what it is now. Whoever is in it reads why an app hears no more, and can choose it again. */
function stopHearing(conversationId: string): void {
  const apps = all<{ name: string; organizationId: string; eventsUrl: string | null }>(
    sql`select name, apps.organizationId, eventsUrl from appChannels join apps on apps.id = appId
        where conversationId = ${conversationId} order by name`,
  );
  run(sql`delete from appChannels where conversationId = ${conversationId}`);
  const appsLeft = apps.filter(({ eventsUrl }) => eventsUrl !== null).map(({ name }) => name);
  if (appsLeft.length > 0) addMessage(conversationId, { kind: 'system', extras: { appsLeft } });
  apps.slice(0, 1).forEach(tellOfApps);
}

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
    conversationAccess: ({ conversationId, closed }) => {
      if (closed) stopHearing(conversationId);
    },
    organization: ({ organizationId }) => {
      run(sql`delete from appWebhooks where organizationId = ${organizationId}`);
      run(sql`delete from commandRuns where organizationId = ${organizationId}`);
    },
  },
  routes: [...appRoutes, ...webhookRoutes, ...commandRoutes, ...runningRoutes, ...answerRoutes],
};
