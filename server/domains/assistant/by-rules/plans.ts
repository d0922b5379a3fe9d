/** Calendars, appointments, meetings and boards without an AI engine: what people ask most, as long as they say it plainly. */
import { casual } from 'chrono-node';
import { clockTimeAt, daysAfter, momentOf, weekdayOf } from '#server/core/days.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs } from '#shared/rules/sibbo-lookups.ts';
import { SAMPLE_BOARD_TITLE } from '#shared/vocabulary/boards.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { answer, found, lookInto } from './plain-answers.ts';

/**
 * Either a lookup, whose tool and arguments go to `lookInto` as they are, or a finished proposal
 * that needs none.
 */
type Plan =
  | { tool: 'calendar.free'; args: LookupArgs<'calendar.free'> }
  | { tool: 'calendar.events'; args: LookupArgs<'calendar.events'> }
  | { tool: 'meetings.search'; args: LookupArgs<'meetings.search'> }
  | { proposal: object };

const BOARD = /^(?:please )?(?:make|create|put|lay|draw|build)\b.*\bboard\b/;
const BOOK = /^(?:please )?book\b/;
const FREE = /\bfree\b|\bhave time\b|\bfind a time\b/;
const EVENTS = /\bcalendar\b|\bappointments?\b|\bwhat(?:'s| is) on\b/;
const MEETINGS = /\b(?:meetings?|decided?|agreed?|discuss(?:ed)?)\b/;
/**
 * Used both for finding free times and for booking, so a time offered as free is long enough for
 * the appointment made from it.
 */
const USUAL_MINUTES = 60;
const MOST_WORDS = 200;

/** `said`: in small letters. Nothing where it is about something else. */
export function plannedByRules(input: AgentEngineInput, said: string): object | undefined {
  // Worked out anew in each round from the same words, and it has to name the same tool again, or
  // the result would not be found.
  const plan = planFor(input, said);
  if (!plan) return undefined;
  if ('proposal' in plan) return answer('', { proposals: [plan.proposal] });
  const result = found(input, plan.tool);
  if (result === undefined) return lookInto(plan);
  // Meetings without a hit get a sentence of their own. A calendar that was read shows its card
  // even when it has nothing in it.
  if (plan.tool === 'meetings.search') {
    return result && 'hits' in result.data && result.data.hits.length > 0
      ? answer('', { cards: [result.id] })
      : answer('I found nothing about that in your meetings.', { mood: 'unsure' });
  }
  return result
    ? answer('', { cards: [result.id] })
    : answer('I can’t read your calendar. Connect one under Apps and API.', { mood: 'unsure' });
}

function planFor(input: AgentEngineInput, said: string): Plan | undefined {
  if (BOARD.test(said)) return { proposal: boardOfDay };
  if (BOOK.test(said)) return appointment(input);
  if (FREE.test(said)) {
    // Compares whole words, so "bench" does not bring in Ben. Whoever asks is left out, as are
    // members without an id.
    const people = (input.team ?? []).filter(
      ({ me, id, firstName }) => !me && id && said.split(/[^\p{L}]+/u).includes(firstName.toLowerCase()),
    );
    const ids = people.flatMap(({ id }) => id ?? []).slice(0, limits.calendarWith);
    // `with` is absent, not empty, when no colleague was named.
    const args = { ...daysIn(said, input), minutes: USUAL_MINUTES, ...(ids.length > 0 && { with: ids }) };
    return { tool: 'calendar.free', args };
  }
  if (EVENTS.test(said)) return { tool: 'calendar.events', args: daysIn(said, input) };
  if (!MEETINGS.test(said)) return undefined;
  // Searches with the words as they were typed, not with the lower-case `said`.
  const words = input.words.slice(0, MOST_WORDS);
  return { tool: 'meetings.search', args: { words, from: null, to: null, limit: 5 } };
}

const boardOfDay = {
  kind: 'board.make',
  payload: {
    title: `${SAMPLE_BOARD_TITLE}: Today`,
    parts: [
      { kind: 'calendar', heading: null },
      { kind: 'tasks', heading: null },
      { kind: 'tickets', heading: null, view: 'mine', words: null, ticketIds: null },
    ],
  },
};

/**
 * Starts on Monday, which the sums in `daysIn` rely on, and must spell the days as `weekdayOf`
 * does.
 */
const WEEK = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

/** The next seven days, where nobody says which. */
function daysIn(said: string, { when: { today } }: AgentEngineInput): { from: string; to: string } {
  const weekday = WEEK.indexOf(weekdayOf(`${today}T12:00`));
  const span = (from: number, to: number) => ({ from: daysAfter(today, from), to: daysAfter(today, to) });
  // On a Wednesday `weekday` is 2, so next week runs from 5 to 11 days ahead, Monday to Sunday.
  // This week runs from today to Sunday, 0 to 4.
  if (said.includes('next week')) return span(7 - weekday, 13 - weekday);
  if (said.includes('this week')) return span(0, 6 - weekday);
  if (said.includes('tomorrow')) return span(1, 1);
  if (said.includes('today')) return span(0, 0);
  const named = WEEK.findIndex((day) => said.includes(day.toLowerCase()));
  if (named < 0) return span(0, 6);
  // Adding 7 keeps the remainder from being negative: Monday asked on a Wednesday is (0 - 2 + 7) %
  // 7 = 5 days ahead. Today's own weekday gives 0, so it means today.
  const days = (named - weekday + 7) % 7;
  return span(days, days);
}

/** "Book Tuesday, January 5 at 10:00 AM", as the buttons with free times ask. */
function appointment({ words, when: { now, timeZone } }: AgentEngineInput): Plan | undefined {
  const zone = timeZone ?? 'UTC';
  // It reads times as those of this computer, so it gets the clocks of theirs for UTC.
  const clock = new Date(`${clockTimeAt(Date.parse(now), zone)}:00Z`);
  // Hides the imported `found` within this function. `forwardDate` makes a bare weekday the coming
  // one.
  const [found] = casual.parse(words, { instant: clock, timezone: 0 }, { forwardDate: true });
  // The parser fills in an hour when none was said, and no appointment is proposed on such a
  // guess.
  if (!found?.start.isCertain('hour')) return undefined;
  // The UTC digits of the parsed date are really the person's wall clock. Cut to the minute and
  // read in their zone, 10:00 in a zone one hour ahead of UTC becomes 09:00 UTC.
  const start = momentOf(found.start.date().toISOString().slice(0, 16), zone);
  const payload = {
    title: 'Appointment',
    start: new Date(start).toISOString(),
    minutes: USUAL_MINUTES,
    clientId: null,
    video: false,
    reply: null,
  };
  return { proposal: { kind: 'crm.appointment', payload } };
}
