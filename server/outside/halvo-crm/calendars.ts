/** The calendars that people have connected in the CRM. Here a press is enough for that. */
import { Hono } from 'hono';
import { get, run, sql, write } from '#server/core/database.ts';
import { localSite } from '#server/core/local-sites.ts';
import { roleAt } from '../halvo-apps/index.ts';
import { type Contents, type Kept, keep, recordsWhere } from './records.ts';
import type { Caller } from './requests.ts';

export const CALENDARS_PAGE = '/halvo-crm/calendars';

type Provider = Contents['calendar']['provider'];
/**
 * Narrows a name from outside to a provider. A provider added to `Contents` has to be added here
 * by hand, or it is turned away.
 */
export const isCalendarProvider = (name: string): name is Provider =>
  ['google', 'microsoft', 'icloud', 'zoom'].includes(name);

/**
 * Ordered by id, so that the list does not change its order from one call to the next.
 */
export const calendarsThere = (company: string, userId: string): Kept<'calendar'>[] =>
  recordsWhere('calendar', sql`company = ${company} and content ->> 'userId' = ${userId} order by id`);

/** Connects a calendar, or forgets it. */
export function turnCalendar(company: string, userId: string, provider: Provider): void {
  // One calendar for each provider and person: the first call connects it with the status `ok`,
  // the second deletes it, the third connects it anew.
  const known = calendarsThere(company, userId).find((calendar) => calendar.provider === provider);
  const user = get<{ email: string }>(sql`select email from users where id = ${userId}`);
  write(() => {
    if (known) run(sql`delete from standInCrm where id = ${known.id}`);
    else keep('calendar', { userId, provider, label: user?.email ?? '', status: 'ok' }, { company });
  });
}

export const calendars = new Hono<Caller>();

calendars.get('/calendars', (c) => {
  const [company, userId] = [c.get('company'), c.req.query('byUserId') ?? ''];
  // Somebody without a role in this company gets `member: false` and not an error, so the caller
  // can tell that apart from a member with no calendars.
  return c.json({
    member: roleAt('halvocrm', company, userId) !== null,
    calendars: calendarsThere(company, userId).map(({ provider, label, status }) => ({
      provider,
      label,
      status,
    })),
    manageUrl: localSite('crm') + CALENDARS_PAGE,
  });
});
