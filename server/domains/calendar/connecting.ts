/**
 * People connect their own calendars. The provider sends them back to one address of this server: browsers go on from there
 * to the page with the calendars, and the apps are opened, which take the answer along themselves.
 */
import { accountOfToken, type Member, memberOf } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isFromPhone } from '#server/core/requests/phone-pages.ts';
import { openRoute, route, sessionToken } from '#server/core/routes.ts';
import {
  type ConsentProblem,
  consentsFor,
  isOffered,
  type ProviderAnswer,
} from '#server/domains/consents/public/asking.ts';
import { endConsent, type GivenConsent, saveConsent } from '#server/domains/consents/public/tokens.ts';
import type {
  CalendarConnectError,
  CalendarConnectResult,
  CalendarStatus,
} from '#shared/records/calendars.ts';
import { calendarConnectRule, calendarProviderRule } from '#shared/rules/calendars.ts';
import { applyRule } from '#shared/rules/form.ts';
import { finishMailConnectRule } from '#shared/rules/mailboxes.ts';
import {
  CALENDAR_PROVIDERS,
  type CalendarPage,
  type CalendarProvider,
} from '#shared/vocabulary/calendars.ts';

/**
 * Also used by `google.ts` for its requests. It covers making and changing events, while the one
 * for Outlook below only lets them be read.
 */
export const GOOGLE_EVENTS = 'https://www.googleapis.com/auth/calendar.events';
export const OUTLOOK_EVENTS = 'https://graph.microsoft.com/Calendars.Read';
/**
 * What is asked for and what `finish` looks for in the consent both come from here. If they
 * differed, every connection would end as `no_calendar`.
 */
const SCOPES: Record<CalendarProvider, string> = { google: GOOGLE_EVENTS, microsoft: OUTLOOK_EVENTS };

/**
 * Given to the provider as the address to return to, and served by the open route below; the two
 * must stay the same.
 */
const RETURN_PATH = '/app/calendar-connect';

/**
 * What is kept from the start of connecting until the provider's answer, and found again by its
 * `state`. The request that comes back does not tell which app or page began it.
 */
type Visit = { isDesktop: boolean; isOnPhone: boolean; provider: CalendarProvider; back: CalendarPage };

/**
 * `ask` starts a visit, `find` looks at it and leaves it in place, and `take` uses it up.
 */
const consents = consentsFor<Visit>({
  returnPath: RETURN_PATH,
  scopes: { google: [SCOPES.google], microsoft: [SCOPES.microsoft] },
});

/**
 * At most one for each person and provider. `problem` is null as long as the calendar can be read.
 */
export type Calendar = {
  membershipId: string;
  provider: CalendarProvider;
  account: string;
  consentId: string;
  problem: string | null;
};

export const calendarOf = (
  { membershipId }: Pick<Member, 'membershipId'>,
  provider: CalendarProvider = 'google',
): Calendar | undefined =>
  get(sql`select * from calendars where membershipId = ${membershipId} and provider = ${provider}`);

/**
 * Those with a problem are among them, so callers have to expect that reading one fails. Empty if
 * nothing is connected.
 */
export const calendarsOf = (membershipId: string): Calendar[] =>
  all(sql`select * from calendars where membershipId = ${membershipId} order by provider`);

export const connectingRoutes = [
  route(
    'GET',
    '/calendar',
    {},
    ({ member }): CalendarStatus => ({
      providers: CALENDAR_PROVIDERS.map((provider) => {
        // Told from what is stored, without asking the provider: a consent taken back shows only
        // once a read has failed and `noteProblem` has kept it.
        const calendar = calendarOf(member, provider);
        return {
          provider,
          available: isOffered(provider),
          connected: calendar !== undefined,
          email: calendar?.account ?? null,
          problem: calendar?.problem ?? null,
        };
      }),
    }),
  ),
  route(
    'POST',
    '/calendar/connect',
    { can: 'everyone', body: calendarConnectRule },
    ({ member, body: { provider, client, back }, request }) => {
      if (!isOffered(provider)) {
        throw new Refusal(409, 'not_set_up', 'This calendar is not set up on Halvo Varno yet.');
      }
      const account = calendarOf(member, provider)?.account;
      const about = { isDesktop: client === 'desktop', isOnPhone: isFromPhone(request), provider, back };
      return { url: consents.ask(member, request, provider, about, account) };
    },
  ),
  route('POST', '/calendar/finish', { can: 'everyone', body: finishMailConnectRule }, ({ member, body }) =>
    finish(member, body),
  ),
  route('DELETE', '/calendar', { can: 'everyone', query: calendarProviderRule }, ({ member, query }) =>
    write(() => {
      const calendar = calendarOf(member, query.provider);
      // With nothing connected, this does nothing and still succeeds, so a repeated request does
      // no harm.
      if (calendar) disconnect(calendar);
    }),
  ),
  openRoute('GET', RETURN_PATH, async (request) => {
    const query = new URL(request.url).searchParams;
    // Undefined for a `state` that is missing or unknown; such a request goes on as one from a
    // browser and ends with an error on the default page.
    const visit = consents.find(query.get('state') ?? '');
    // The visit is only looked at: the app finishes it with its own session through
    // `/calendar/finish`, and could not if it were taken here.
    if (visit?.isDesktop || visit?.isOnPhone) {
      // The pages in the apps are shared with mailboxes; this marks the answer as one for a
      // calendar.
      query.set('calendar', '1');
      // Phones open the app at the address of mailboxes alone.
      return goTo(visit.isDesktop ? '/app/desktop-mail-connect' : '/app/mail-connect', query);
    }
    const account = accountOfToken(sessionToken(request) ?? '');
    const member = account && memberOf(account);
    const answer = applyRule(finishMailConnectRule, Object.fromEntries(query));
    const finished = await finishInBrowser(member, answer.ok ? answer.value : { state: '' });
    // Uses the visit found before finishing, as finishing uses it up. With `back` as
    // `sibbo-memory`, success leads to `/app/sibbo-memory?calendar=connected`.
    const page = `/app/${visit?.back ?? 'integrations'}`;
    if ('connected' in finished) return goTo(page, new URLSearchParams({ calendar: 'connected' }));
    const { connectError, provider } = finished;
    // Without a known visit there is no provider, and it is left out, or the address would say
    // "undefined".
    const told = { calendar_error: connectError, ...(provider && { calendar_provider: provider }) };
    return goTo(page, new URLSearchParams(told));
  }),
];

/**
 * 303 has the browser go on with a GET, and `no-store` keeps it from reusing the redirect for a
 * later answer.
 */
const goTo = (path: string, query: URLSearchParams) =>
  new Response(null, { status: 303, headers: { location: `${path}?${query}`, 'cache-control': 'no-store' } });

async function finishInBrowser(
  member: Member | undefined,
  answer: ProviderAnswer,
): Promise<CalendarConnectResult> {
  // The route is open to everybody, so who may finish is decided here. The visit is not taken yet.
  if (!member || member.guest || member.authenticatorMissing) return { connectError: 'signed_out' };
  // Read before `finish`, so that the error can still name the provider after the visit is used
  // up.
  const provider = consents.find(answer.state)?.provider;
  try {
    return await finish(member, answer);
  } catch (error) {
    // A browser has to land on a page, so an unexpected error is logged and told as a failed
    // exchange. On `/calendar/finish` it is thrown on to the caller.
    console.error(error);
    return { connectError: 'exchange_failed', provider };
  }
}

/**
 * Problems that are not listed here are told as `exchange_failed`.
 */
const PROBLEMS: { readonly [Problem in ConsentProblem]?: CalendarConnectError } = {
  expired: 'expired',
  wrong_person: 'wrong_person',
  denied: 'denied',
  admin_approval: 'denied',
};

/**
 * Both ways end here: the browser's return and the request of an app. The provider is looked up
 * before `take`, after which the visit can no longer be found.
 */
async function finish(member: Member, answer: ProviderAnswer): Promise<CalendarConnectResult> {
  const provider = consents.find(answer.state)?.provider;
  const taken = await consents.take(member, answer);
  if ('problem' in taken) return { connectError: PROBLEMS[taken.problem] ?? 'exchange_failed', provider };
  const { consent } = taken;
  // Google lets people untick what they do not want to allow.
  if (!consent.scopes.includes(SCOPES[consent.provider])) return { connectError: 'no_calendar', provider };
  // The exchange with the provider is over by now, so the write waits for nothing outside and
  // holds only the changes to the database.
  write(() => keepCalendar(member, consent));
  return { connected: consent.provider };
}

/**
 * To be called within a write: the consent and the calendar that refers to it are kept together or
 * not at all.
 */
function keepCalendar(member: Member, consent: GivenConsent): void {
  const { organizationId, membershipId } = member;
  const { provider, account } = consent;
  const consentId = saveConsent(organizationId, consent, calendarOf(member, provider)?.consentId);
  // For a calendar that is there already, the account and consent are replaced and the problem is
  // cleared, while `at` stays that of the first connection.
  run(
    sql`insert into calendars (membershipId, provider, organizationId, account, consentId, at)
        values (${membershipId}, ${provider}, ${organizationId}, ${account}, ${consentId}, ${now()})
        on conflict do update set account = excluded.account, consentId = excluded.consentId, problem = null`,
  );
  tellOf({ membershipId });
}

/**
 * Goes to the person alone, not to their team, and says only that something about their calendars
 * changed.
 */
const tellOf = ({ membershipId }: Pick<Calendar, 'membershipId'>) =>
  emit({ membershipIds: [membershipId] }, { type: 'calendar' });

/**
 * To be called within a write, as its callers do, so that the calendar and its consent end
 * together.
 */
function disconnect(calendar: Calendar): void {
  const { membershipId, provider, consentId } = calendar;
  run(sql`delete from calendars where membershipId = ${membershipId} and provider = ${provider}`);
  endConsent(consentId);
  tellOf(calendar);
}

/** Part of the write in which somebody leaves the team. */
export const disconnectAllOf = (membershipId: string): void => calendarsOf(membershipId).forEach(disconnect);

/** What the person allowed is over: they took it back at the provider, or changed their password there. */
export function noteProblem(calendar: Calendar, problem: string): void {
  const { membershipId, consentId } = calendar;
  write(() => {
    // Connected again meanwhile, it works.
    const isThis = sql`membershipId = ${membershipId} and consentId = ${consentId} and problem is null`;
    // Only the first failure changes a row. If two reads fail at once, the second finds a problem
    // already there, updates nothing and tells nobody again.
    if (update('calendars', { problem }, isThis) > 0) tellOf(calendar);
  });
}
