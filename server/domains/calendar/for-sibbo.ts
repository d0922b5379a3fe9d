/** What Sibbo may read of a person’s calendars: of those connected here, and in the CRM. */
import { setTimeout } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { isOffered } from '#server/domains/consents/public/asking.ts';
import { askCrm } from '#server/domains/crm/public/ask.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import type { SibboCalendars } from '#shared/records/calendars.ts';
import { crmCalendarsRule } from '#shared/rules/crm-calendars.ts';
import { calendarsOf } from './connecting.ts';

export async function calendarsForSibbo(member: Member): Promise<SibboCalendars> {
  return {
    crm: await inCrm(member),
    varno: calendarsOf(member.membershipId).map(({ provider, account, problem }) => ({
      provider,
      email: account,
      problem: problem !== null,
    })),
    google: isOffered('google'),
    microsoft: isOffered('microsoft'),
  };
}

/** All else does not wait for longer. */
const PATIENCE_MS = 2500;
const SILENT: SibboCalendars['crm'] = { member: true, calendars: [], manageUrl: null, silent: true };

/** Without an answer of the CRM, all else is still told. */
async function inCrm({ organizationId, userId }: Member): Promise<SibboCalendars['crm']> {
  const link = linkOf(organizationId);
  if (!link) return null;
  const question = { query: { byUserId: userId }, answer: crmCalendarsRule };
  return Promise.race([
    askCrm(link, 'GET', 'calendars', question).catch(() => SILENT),
    setTimeout(PATIENCE_MS, SILENT, { ref: false }),
  ]);
}
