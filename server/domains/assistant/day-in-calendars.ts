/** What the person still has on today, in all calendars that they have. */
import { setTimeout } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { todayIn } from '#server/core/days.ts';
import { Refusal } from '#server/core/refusal.ts';
import { eventsOn } from '#server/domains/calendar/public/all-events.ts';
import type { DayItem } from '#shared/records/sibbo.ts';

const MOST = 3;
/** The rest of the day is there already. */
const PATIENCE_MS = 2500;

/** Nothing where there is no calendar, or none answers. */
export const dayInCalendars = (member: Member, timeZone: string): Promise<DayItem[]> =>
  Promise.race([appointmentsToday(member, timeZone), setTimeout(PATIENCE_MS, [], { ref: false })]);

async function appointmentsToday(member: Member, timeZone: string): Promise<DayItem[]> {
  const today = todayIn(timeZone);
  try {
    const { events } = await eventsOn(member, { from: today, to: today, timeZone });
    return events
      .filter(({ allDay, end }) => !allDay && end > nowInMs())
      .slice(0, MOST)
      .map(({ title, start, client, url }) => ({
        kind: 'appointment',
        title,
        at: new Date(start).toISOString(),
        client: client && { name: client.name },
        url,
      }));
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error);
    return [];
  }
}
