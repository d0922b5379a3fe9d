/** What Sibbo finds in calendars. Of colleagues it learns when they are busy, and nothing of what they do. */
import type { SibboLookups } from '#server/core/assistant.ts';
import { nowInMs } from '#server/core/clock.ts';
import { Refusal } from '#server/core/refusal.ts';
import { firstNameOf, namedMembers } from '#server/domains/people/public/members.ts';
import { settingsOf, timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import { daySpanRule } from '#shared/rules/crm-schedule.ts';
import { applyRule } from '#shared/rules/form.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { busyTimes, type DaySpan } from '../busy-times.ts';
import { eventsOn } from './events.ts';
import { freeTimes } from './free-times.ts';

const MOST_TIMES = 12;
/** Where the organization has not said when it works. */
const USUAL_HOURS = { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' };

/**
 * Both lookups check their days with daysFor first, then give moments in UTC along with the zone
 * they were asked in. What they return is cut to fixed lengths and counts, and `more` says how
 * many events were left out.
 */
export const calendarLookups: SibboLookups = {
  'calendar.events': async (member, args, zone) => {
    const days = daysFor(args, zone);
    const { events, calendars } = await eventsOn(member, days);
    const inUtc = (moment: number) => new Date(moment).toISOString();
    return {
      timeZone: days.timeZone,
      calendars,
      events: events.slice(0, limits.events).map(({ start, end, allDay, title, where, from, client }) => ({
        start: inUtc(start),
        end: inUtc(end),
        allDay,
        title: shorten(title, limits.title),
        where: where && shorten(where, limits.eventWhere),
        from,
        client: client && { id: client.id, name: shorten(client.name, LONGEST_NAME) },
      })),
      more: Math.max(0, events.length - limits.events),
    };
  },
  'calendar.free': async (member, { minutes, with: wanted = [], ...args }, zone) => {
    const days = daysFor(args, zone);
    // The member is taken out here because busyTimes gets them as its own argument; named twice,
    // they would be listed twice among the people.
    const others = [...new Set(wanted)].filter((id) => id !== member.membershipId);
    const people = namedMembers(member.organizationId, others);
    // One unknown id refuses the whole question. Leaving that person out would offer times as if
    // they had been asked.
    if (people.length < others.length) throw new Refusal(422, 'bad_args', 'Somebody is not on this team.');
    const found = await busyTimes(
      member,
      people.map(({ membershipId }) => membershipId),
      days,
    );
    // The member's own calendar has to be readable, or there is no answer. That of a colleague
    // need not be: the times are found without it, and `calendar: false` beside their name tells
    // so.
    const [own] = found;
    if (own?.calendar === 'none') throw new Refusal(409, 'not_connected', 'Connect your calendar first.');
    if (own?.calendar !== 'read') {
      throw new Refusal(503, 'unavailable', 'Your calendars could not be read.');
    }
    const { hours } = settingsOf(member.organizationId);
    // All busy spans go into one list, so a time is offered only if it suits everybody whose
    // calendar was read. Hours that the organization set go by its own zone, the usual ones by the
    // zone of whoever asks.
    const slots = freeTimes({
      ...days,
      minutes,
      hours: hours ?? USUAL_HOURS,
      // The organization's hours are by its own clocks.
      hoursIn: hours ? timezoneOf(member.organizationId) : zone,
      busy: found.flatMap(({ busy }) => busy),
      after: nowInMs(),
      most: MOST_TIMES,
    });
    // Looked up separately, since `people` holds just the others; the member then comes first in
    // the list.
    const [me] = namedMembers(member.organizationId, [member.membershipId]);
    return {
      timeZone: days.timeZone,
      slots: slots.map(({ start, end }) => ({
        start: new Date(start).toISOString(),
        end: new Date(end).toISOString(),
      })),
      hours: hours ? 'vavado' : 'usual',
      people: [...(me ? [me] : []), ...people].map(({ membershipId, name }) => ({
        id: membershipId,
        firstName: shorten(firstNameOf(name), LONGEST_FIRST_NAME),
        me: membershipId === member.membershipId,
        calendar: found.some((one) => one.membershipId === membershipId && one.calendar === 'read'),
      })),
    };
  },
};

const LONGEST_NAME = 160;
const LONGEST_FIRST_NAME = 80;
/**
 * Cutting by length can split an emoji, which takes two units, and leave half of it at the end.
 * toWellFormed turns such a half into a replacement character, so the text can still be encoded.
 */
const shorten = (text: string, most: number) => text.slice(0, most).toWellFormed();

/**
 * The rule that checks the days also yields the span; when it fails, its first message goes into
 * the refusal.
 */
function daysFor({ from, to }: { from: string; to: string }, timeZone: string): DaySpan {
  const checked = applyRule(daySpanRule, { from, to, timeZone });
  if (checked.ok) return checked.value;
  throw new Refusal(422, 'bad_args', checked.failures[0]?.message ?? '');
}
