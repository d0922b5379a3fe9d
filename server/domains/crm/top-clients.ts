/** Which clients are the organization's best. Rows of the inbox tell it, so it is kept here and read anew each day. */

import { run, sql, write } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { crmTopClientsRule } from '#shared/rules/crm-exchange.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { askCrm, unlessRefused } from './public/ask.ts';
import { linkOf, needLink } from './public/link.ts';

const topClients = outgoingKind<null>('crm-top-clients', {
  retryAfter: untilItArrives,
  send: ({ organizationId }) =>
    unlessRefused(async () => {
      const link = needLink(organizationId);
      const { data } = await askCrm(link, 'GET', 'clients/top', { answer: crmTopClientsRule, insists: true });
      write(() => {
        if (linkOf(organizationId)?.id !== link.id) return;
        run(sql`delete from crmTopClients where organizationId = ${organizationId}`);
        run(
          sql`insert into crmTopClients select distinct ${organizationId}, lower(value) from json_each(${JSON.stringify(data)})`,
        );
      });
    }),
});

/** Part of a write: now, and then each day. */
export function refreshTopClients(organizationId: string): void {
  const link = linkOf(organizationId);
  if (!link) return;
  sendOut(topClients, { organizationId, receiverId: link.id, data: null, about: 'top-clients' });
  scheduleIn(nextDay, DAY_MS, { organizationId, linkId: link.id, connectedAt: link.connectedAt });
}

type Daily = { organizationId: string; linkId: string; connectedAt: string };

const nextDay = dueJob('crm-top-clients', ({ organizationId, linkId, connectedAt }: Daily) => {
  const link = linkOf(organizationId);
  // With a new key the days are counted from there.
  if (link?.id === linkId && link.connectedAt === connectedAt) refreshTopClients(organizationId);
});
