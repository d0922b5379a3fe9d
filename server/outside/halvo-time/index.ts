/**
 * Stands in for Halvo Time, the time tracker: its consent page, its API and what people do there. Every organization of this
 * server has one there by the same name, with the same people. Its pages begin at /halvo-time.
 *
 * api.ts       what Halvo Varno asks it for
 * pages.ts     what people see there
 * time-off.ts  asks Halvo Varno to let people answer in chat, and hears of their answers
 */
import { now } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { openRoute } from '#server/core/routes.ts';
import { timeStatuses } from '#shared/vocabulary/time-tracker.ts';
import { codeFor } from './api.ts';
import { needOrganization } from './organizations.ts';
import { clockPage, connectionsPage, connectPage, startPage, timeOffPage } from './pages.ts';
import { standInTables } from './tables.ts';
import { askInChat, decideHere, hookOf, keepCode, takeAnswer } from './time-off.ts';

export { answerInPlace } from './api.ts';

const ADDRESS = '/halvo-time';

export const standInAddress = (home: string): string => home + ADDRESS;

/**
 * The two table lists belong together: notExported names the same four tables that standInTables
 * creates. Pages go out through shown, and forms answer with goTo after their work. The hook route
 * at the end differs from the rest, because it is called by a server and proves itself by a
 * signature.
 */
export const domain: Domain = {
  name: 'halvo-time',
  notExported: ['standInTimeLinks', 'standInTimes', 'standInTimeOff', 'standInTimeHooks'],
  tables: standInTables,
  routes: [
    openRoute('GET', ADDRESS, (request) => shown(request, startPage())),
    openRoute('GET', `${ADDRESS}/connect`, (request) =>
      shown(request, connectPage(new URL(request.url).searchParams)),
    ),
    openRoute('POST', `${ADDRESS}/connect`, async (request) => {
      needHere(request);
      const form = await readForm(request);
      // connectPage put the whole query of the visit into one hidden field, so it is parsed a
      // second time here to get the single parameters back.
      const visit = new URLSearchParams(form.get('visit') ?? '');
      // Nothing but "allow" yields a code. The Cancel button, or a form without a decision, sends
      // access_denied back instead.
      const answer =
        form.get('decision') === 'allow'
          ? { code: codeFor(needOrganization(form.get('organization') ?? '').id, visit) }
          : { error: 'access_denied' };
      const back = new URL(visit.get('redirect_uri') ?? '', request.url);
      // The state goes back with a code as well as with an error, so the asker can match either to
      // its visit. Using set keeps other parameters of the address: one ending in ?x=1 comes back
      // with x, code and state.
      for (const [key, value] of Object.entries({ ...answer, state: visit.get('state') ?? '' })) {
        back.searchParams.set(key, value);
      }
      return goTo(back.href);
    }),

    openRoute('GET', `${ADDRESS}/:organization/clock`, (request, { organization }) =>
      shown(request, clockPage(needOrganization(organization))),
    ),
    openRoute('POST', `${ADDRESS}/:organization/clock`, async (request, { organization }) => {
      needHere(request);
      const { id } = needOrganization(organization);
      const form = await readForm(request);
      // The pressed button says everything: its name is the new status and its value the person's
      // email. A button named "off" thus switches the person in its value to off.
      const status = timeStatuses.find((status) => form.has(status)) ?? 'off';
      const email = form.get(status);
      // The table's key is organization and email, so a new status replaces the person's row, and
      // since starts again from now.
      write(() =>
        run(
          sql`insert or replace into standInTimes (organizationId, email, status, since)
              values (${id}, ${email}, ${status}, ${now()})`,
        ),
      );
      return goTo(`${ADDRESS}/${id}/clock`);
    }),

    openRoute('GET', `${ADDRESS}/:organization/connections`, (request, { organization }) => {
      const { origin } = new URL(request.url);
      const found = needOrganization(organization);
      // Reading the hook here creates it on the first visit. The form on this page relies on that,
      // since keepCode only updates a row that is already there.
      return shown(request, connectionsPage(found, `${origin}${ADDRESS}/hooks/${hookOf(found.id).secret}`));
    }),
    openRoute('POST', `${ADDRESS}/:organization/connections`, async (request, { organization }) => {
      needHere(request);
      const { id } = needOrganization(organization);
      const form = await readForm(request);
      // Ending removes all links of the organization, so every key given out for it gets 401 from
      // then on. The hook and its code stay, so time off can still be sent and answered.
      if (form.has('end')) write(() => run(sql`delete from standInTimeLinks where organizationId = ${id}`));
      else keepCode(id, (form.get('code') ?? '').trim());
      return goTo(`${ADDRESS}/${id}/connections`);
    }),

    openRoute('GET', `${ADDRESS}/:organization/time-off`, (request, { organization }) =>
      shown(request, timeOffPage(needOrganization(organization))),
    ),
    openRoute('POST', `${ADDRESS}/:organization/time-off`, async (request, { organization }) => {
      needHere(request);
      const { id } = needOrganization(organization);
      const form = await readForm(request);
      const { origin } = new URL(request.url);
      // The three decision buttons carry the id of the request as their value. When none of them
      // was pressed, the form is the one for a new request.
      const decided = form.get('approved') ?? form.get('declined') ?? form.get('cancelled');
      if (decided === null) await askInChat(id, origin, form);
      else {
        // The id was the value, so the decision itself is read from the button's name. One of the
        // three is present here, and the fallback serves the type alone.
        const state = (['approved', 'declined', 'cancelled'] as const).find((state) => form.has(state));
        await decideHere(origin, decided, state ?? 'cancelled', form.get('by'));
      }
      return goTo(`${ADDRESS}/${id}/time-off`);
    }),
    openRoute('POST', `${ADDRESS}/hooks/:secret`, async (request, { secret }) => takeAnswer(request, secret)),
  ],
};

/**
 * Answers as if there were no such page, instead of saying that the caller is not allowed. The
 * hook route leaves this out, as its caller is no page of this server.
 */
function needHere(request: Request): void {
  if (!isFromHere(request)) throw notFound();
}

/**
 * Status 303 makes the browser fetch the next page with GET, so reloading it does not send the
 * form again.
 */
const goTo = (location: string) =>
  new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } });

/**
 * Takes the page ready-made and checks the request before answering. The headers keep the page out
 * of caches, as it shows changing states, and out of frames on other pages.
 */
function shown(request: Request, page: { toString: () => string }): Response {
  needHere(request);
  return new Response(String(page), {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'x-frame-options': 'DENY',
    },
  });
}
