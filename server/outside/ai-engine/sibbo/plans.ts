/** Free times, calendars, boards and meetings without an AI engine: what people ask most, as long as they say it plainly. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs } from '#shared/rules/sibbo-lookups.ts';
import { SAMPLE_BOARD_TITLE } from '#shared/vocabulary/boards.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { askWhom, teammatesIn } from './people.ts';
import { answer, capital, found, lookInto, unsure } from './plain-answers.ts';
import { daysIn, lengthIn } from './times.ts';

/**
 * What a sentence asks for: a look-up with its arguments, a proposal that needs none, or a
 * question to put back to the person. plannedByRules tells them apart by which key is there, so no
 * kind may carry the key of another.
 */
type Plan =
  | { tool: 'calendar.free'; args: LookupArgs<'calendar.free'> }
  | { tool: 'calendar.events'; args: LookupArgs<'calendar.events'> }
  | { tool: 'meetings.search'; args: LookupArgs<'meetings.search'> }
  | { proposal: object }
  | { question: object };

/**
 * The verb has to open the sentence, and `board` has to follow it.
 */
const BOARD = /^(?:make|create|put|lay|draw|build)\b.*\bboard\b/;
const FREE = /\bfree\b|\b(?:have|find|got|is there) (?:a |any |some )?time\b|\bavailable\b/;
const EVENTS =
  /\bcalendar\b|\bappointments?\b|\bmy (?:schedule|agenda)\b|\bam i busy\b|^what(?:'s| is) on\b|^what do (?:i|we) have (?:on|planned|today|tomorrow|this|next)\b/;
const MEETINGS = /\b(?:meetings?|decided?|agreed?|discuss(?:ed)?)\b/;
const USUAL_MINUTES = 60;
const MOST_WORDS = 200;

/** `said`: in small letters. Nothing where it is about something else. */
export function plannedByRules(input: AgentEngineInput, said: string): object | undefined {
  const plan = planFor(input, said);
  if (!plan) return undefined;
  if ('proposal' in plan) return answer('', { proposals: [plan.proposal] });
  if ('question' in plan) return plan.question;
  // Undefined is what sends the plan off as a look-up. Any other empty result counts as a look-up
  // that brought nothing, and is told in words instead of being asked for again.
  const result = found(input, plan.tool);
  if (result === undefined) return lookInto(plan);
  if (plan.tool === 'meetings.search') {
    return result && 'hits' in result.data && result.data.hits.length > 0
      ? answer('', { cards: [result.id] })
      : unsure('I found nothing about that in your meetings.');
  }
  return result
    ? answer('', { cards: [result.id] })
    : unsure('I can’t read your calendar. Connect one in Settings, under Sibbo’s memory.');
}

/**
 * The first pattern that fits decides. "Make a board with my tasks and my calendar" fits EVENTS
 * too, and becomes a board because BOARD is tested earlier.
 */
function planFor(input: AgentEngineInput, said: string): Plan | undefined {
  if (BOARD.test(said)) return { proposal: boardOf(said) };
  if (FREE.test(said)) {
    // Names are read from `input.words`, which keeps its capitals, and not from `said`. With two
    // people called Tom, the question comes back before any calendar is looked up.
    const question = askWhom(input.words, input);
    if (question) return { question };
    const people = teammatesIn(input.words, input).flatMap((named) => named.people);
    // The person who asks is left out of `with`, and somebody named twice counts once. The cut
    // comes after that, so neither uses up a place.
    const ids = [...new Set(people.flatMap(({ id, me }) => (me ? [] : id)))].slice(0, limits.calendarWith);
    // The length is taken out first, and the days are read from what remains. No length means 60
    // minutes, and six hours (360) become 240.
    const { minutes, rest } = lengthIn(said);
    const args = { ...daysIn(rest, input), minutes: Math.min(minutes ?? USUAL_MINUTES, LONGEST_FREE) };
    return { tool: 'calendar.free', args: { ...args, ...(ids.length > 0 && { with: ids }) } };
  }
  if (EVENTS.test(said)) return { tool: 'calendar.events', args: daysIn(said, input) };
  if (!MEETINGS.test(said)) return undefined;
  // `words` is one string, so this cuts at 200 characters and not at 200 words.
  const words = input.words.slice(0, MOST_WORDS);
  return { tool: 'meetings.search', args: { words, from: null, to: null, limit: 5 } };
}

const LONGEST_FREE = 240;

/** All of the day, where nobody names a part of it. */
function boardOf(said: string): object {
  // "make a board for tomorrow" leaves "tomorrow" for the title. Where nothing follows "board",
  // the title says "Today".
  const about = said.replace(/^.*?\bboard\b(?: (?:for|of|with|about))?/, '').trim();
  // "boiler tickets" gives `words` "boiler" and the view "needs_reply". "my tickets" is kept out
  // by the lookahead, so `words` stays null and the view is "mine".
  const [, words = null] = /\b(?!(?:my|the|all|our|open)\b)([\p{L}\p{N}-]+) tickets\b/u.exec(said) ?? [];
  const parts = [
    /\b(?:calendar|appointments?|schedule)\b/.test(said) && { kind: 'calendar', heading: null },
    /\btasks?\b/.test(said) && { kind: 'tasks', heading: null },
    /\btickets?\b/.test(said) && {
      kind: 'tickets',
      heading: null,
      view: words === null ? 'mine' : 'needs_reply',
      words,
      ticketIds: null,
    },
  ].filter((part) => part !== false);
  return {
    kind: 'board.make',
    payload: {
      title: `${SAMPLE_BOARD_TITLE}: ${capital(about) || 'Today'}`.slice(0, limits.boardTitle),
      parts: parts.length > 0 ? parts : ALL_OF_DAY,
    },
  };
}

/**
 * Stands in where the sentence names no calendar, tasks or tickets, so that a board has at least
 * one part.
 */
const ALL_OF_DAY = [
  { kind: 'calendar', heading: null },
  { kind: 'tasks', heading: null },
  { kind: 'tickets', heading: null, view: 'mine', words: null, ticketIds: null },
];
