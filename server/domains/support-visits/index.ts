/**
 * Visits by Halvo Support. An organization lets one of them in with a code, for some hours; they see what is there and not what
 * it says, and whatever they look at and do is recorded.
 *
 * codes.ts    the codes, and how one opens a visit
 * visits.ts   a visit from its beginning to its end; record.ts: what happened in it
 * shown.ts    the messages, e-mails and files that the team shows
 * staff.ts    who visits
 * panes/      what they see. Each answer is made of columns that tell nobody's words, never from the app's own records
 * fixes.ts    what they may put right
 */
import { now } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { SupportAccess, SupportBanner } from '#shared/records/support-visits.ts';
import {
  carryOutFixRule,
  customerOrganizationsQuery,
  previewFixRule,
  showToSupportRule,
  startVisitRule,
  supportCodeRule,
} from '#shared/rules/support-visits.ts';
import { cancelAllCodes, cancelCode, codeHere, codesOf, makeCode, openVisit } from './codes.ts';
import { writeDemoVisit } from './demo.ts';
import { confirmFix, previewFix } from './fixes.ts';
import { organizationsOf } from './organizations.ts';
import { forRep, paneRoutes } from './panes/routes.ts';
import { show, shownHere, stopShowing } from './shown.ts';
import { aboutRep, needRep } from './staff.ts';
import { supportTables, type VisitRow } from './tables.ts';
import {
  endVisit,
  liveVisit,
  ownVisit,
  recordedVisits,
  repVisit,
  visitFor,
  visitHere,
  visitIn,
} from './visits.ts';

/**
 * Spread into the routes that manage codes and visits. The banner does without it, and showing
 * something is open to everyone, since those concern the whole team.
 */
const inCharge = { can: 'varno.manage' } as const;

export const domain: Domain = {
  name: 'support-visits',
  after: ['help', 'chat'],
  tables: supportTables,
  demo: writeDemoVisit,
  exports: {
    'Support visits': ({ organizationId }) =>
      sql`select supportVisits.id, repFirstName as visitor, mode, openedAt, endedAt, endedBy
          from supportVisits where organizationId = ${organizationId} order by openedAt`,
    'Support visit record': ({ organizationId }) =>
      sql`select visitId as visit, at, kind, what, count, ${memberName(sql`byId`)} as person
          from supportVisitEvents where organizationId = ${organizationId} order by at, rowKey`,
  },
  notExported: ['supportCodes', 'supportShownItems', 'supportFixes'],
  atEnd: {
    // The waiting codes go first, so that none of them can open another visit once the current one
    // has ended. Neither step minds an organization that has no codes or no visit.
    organization: ({ organizationId }) => {
      cancelAllCodes(organizationId);
      const visit = visitIn(organizationId);
      if (visit) endVisit(visit, 'customer');
    },
    // Whoever leaves Halvo Support has left every organization.
    membership: ({ organizationId, membershipId }) => {
      // This runs for memberships of other organizations too. Somebody leaving a visited
      // organization ends nothing here; only leaving the organization that does the visiting
      // counts.
      if (organizationId !== settings.supportOrganization) return;
      // Looks for the person's visits in whichever organization they are, not in the one they
      // leave. The user is found through the membership, so its row must still exist at this
      // point; without it the subquery gives null and no visit matches.
      const visits = all<VisitRow>(
        sql`select * from supportVisits
            where endedAt is null and repUserId = (select userId from memberships where id = ${membershipId})`,
      );
      // Recorded as ended from the visitor's side, unlike the end of an organization above, which
      // counts as the customer's.
      for (const visit of visits) endVisit(visit, 'rep');
    },
  },
  routes: [
    route(
      'GET',
      '/support/access',
      { ...inCharge, apartFrom: 'now' },
      ({ member }): SupportAccess => ({
        codes: codesOf(member.organizationId),
        liveVisit: visitFor(member),
        now: now(),
      }),
    ),
    route('GET', '/support/visits', inCharge, ({ member }) => ({
      data: recordedVisits(member.organizationId),
    })),
    route(
      'GET',
      '/support/banner',
      { apartFrom: 'now' },
      ({ member }): SupportBanner => ({
        visit: visitFor(member),
        now: now(),
      }),
    ),
    route('POST', '/support/codes', { ...inCharge, body: supportCodeRule }, ({ member, body }) =>
      makeCode(member.organizationId, body),
    ),
    route('DELETE', '/support/codes/:code', { ...inCharge, sees: { code: codeHere } }, ({ code }) =>
      write(() => cancelCode(code)),
    ),
    route(
      'POST',
      '/support/visits/:visit/end',
      { ...inCharge, sees: { visit: visitHere } },
      ({ member, visit }) => write(() => endVisit(visit, 'customer', member.membershipId)),
    ),
    route(
      'POST',
      '/support/visits/:visit/show',
      { can: 'everyone', sees: { visit: visitHere }, body: showToSupportRule },
      ({ member, visit, body }) => write(() => show(member, visit, body)),
    ),
    route(
      'DELETE',
      '/support/visits/:visit/show/:shown',
      { can: 'everyone', sees: { visit: visitHere, shown: shownHere } },
      ({ member, visit, shown }) => write(() => stopShowing(member, visit, shown)),
    ),

    accountRoute('GET', `${forRep}/me`, {}, ({ account }) => aboutRep(account)),
    accountRoute('GET', `${forRep}/vavados`, { query: customerOrganizationsQuery }, ({ account, query }) => {
      // The result isn't used here; the call stands for its check and has to come before any
      // organization is looked up. The routes with a visit in their path have `sees` instead, but
      // this one has no visit to go by.
      needRep(account);
      return { data: organizationsOf(query.email) };
    }),
    accountRoute('POST', `${forRep}/visits`, { body: startVisitRule }, ({ account, body }) => {
      // Who visits is taken from the signed-in account. The body gives only the organization and
      // the code, so a request can't name somebody else as the visitor.
      const rep = needRep(account);
      // `openVisit` returns the bare row, so the visitor is added to it for `repVisit`. Sending
      // the same code again, after a lost answer for instance, gives the same visit while it is
      // live and a refusal once it has ended.
      return repVisit({ ...openVisit(rep, body.organizationId, body.code), rep });
    }),
    accountRoute(
      'GET',
      `${forRep}/visits/:visit`,
      { sees: { visit: ownVisit }, apartFrom: 'now' },
      ({ visit }) => repVisit(visit),
    ),
    accountRoute('POST', `${forRep}/visits/:visit/end`, { sees: { visit: ownVisit } }, ({ visit }) =>
      write(() => endVisit(visit, 'rep')),
    ),
    accountRoute(
      'POST',
      `${forRep}/visits/:visit/fixes/preview`,
      { sees: { visit: liveVisit }, body: previewFixRule },
      ({ visit, body }) => previewFix(visit, body),
    ),
    accountRoute(
      'POST',
      `${forRep}/visits/:visit/fixes`,
      { sees: { visit: liveVisit }, body: carryOutFixRule },
      ({ visit, body }) => confirmFix(visit, body.previewId),
    ),

    ...paneRoutes,
  ],
};
