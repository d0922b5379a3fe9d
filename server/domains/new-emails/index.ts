/**
 * E-mails with which the team begins a conversation.
 *
 * waiting.ts    between Send and the moment when one goes: only then it gets its ticket
 * scheduled.ts  those whose time somebody chose, together with scheduled replies
 * drafts.ts     unsent ones, for everyone who sends from the same mailbox
 * by-sibbo.ts   those that Sibbo proposed and its person sends
 */
import { run, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { writingEmail } from './by-sibbo.ts';
import { draftRoutes, sharedDrafts } from './drafts.ts';
import { scheduledFor } from './scheduled.ts';
import { newEmailTables } from './tables.ts';
import { waitingRoutes } from './waiting.ts';

export const domain: Domain = {
  name: 'new-emails',
  after: ['tickets'],
  tables: newEmailTables,
  /** Until it goes, an e-mail is its writer's alone. */
  readableFiles: ({ membershipId }) =>
    sql`exists (select 1 from newEmails where newEmails.id = fileCarriers.carrierId and authorId = ${membershipId})`,
  exports: {
    'Email drafts': (reader) =>
      sql`select updatedAt, content ->> 'subject' as subject, content ->> 'to' as "to", content ->> 'text' as text
          from emailDrafts where ${sharedDrafts(reader)} order by updatedAt`,
  },
  notExported: ['newEmails'],
  sibboActions: { 'email.new': writingEmail },
  atEnd: {
    organization: ({ organizationId }) => {
      run(sql`delete from newEmails where organizationId = ${organizationId} and state = 'waiting'`);
    },
  },
  routes: [
    route('GET', '/emails/scheduled', { can: 'ticket.work' }, ({ member }) => ({
      data: scheduledFor(member),
    })),
    ...draftRoutes,
    ...waitingRoutes,
  ],
};
