/** A year of a busy channel: who drives where, and how it went. */

import { workday } from '#server/core/demo.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import type { Line, Talk } from './talk.ts';

/**
 * Together with VISITS_A_DAY this sets the size of the channel: 240 days with 7 visits of 3
 * messages make 5,040. The number in the comment on dispatchTalk has to follow a change to either.
 */
const DAYS = 240;
const VISITS_A_DAY = 7;

const PEOPLE = ['Ben', 'Jonas'];
const PLACES = [
  'Mill Lane 4',
  'Station Road 11',
  'the school',
  'Café Linden',
  'Voss & Partner',
  'Harbour Street 30',
  'the dentist in Eastbridge',
  'Orchard Close 2',
  'the flat above the bakery',
  'Church Hill 19',
  'the riding stables',
];
const TROUBLES = [
  'no hot water',
  'a radiator that knocks',
  'the yearly service',
  'a drip under the sink',
  'a thermostat that does what it wants',
  'a pump that sings',
  'low pressure',
  'a smell of damp in the cellar',
  'a toilet that never stops',
  'a new tap',
  'underfloor heating with one cold corner',
  'a boiler that shows F28',
  'a frozen pipe',
];
const ANSWERS = [
  'On my way.',
  'In twenty minutes.',
  'After this one.',
  'Do we have the parts for that?',
  'Got it. Is there a dog?',
  'I was there last month, I know the cellar.',
  'Yes, if somebody moves the van.',
];
const REPORTS = [
  'Done, and warm again.',
  'Done. They would like a quote for the rest.',
  'It was the valve. New one is in.',
  'Nothing broken, only air. Bled it.',
  'Needs a part, I go back on Thursday.',
  'Done. There was cake.',
  'Joint replaced, floor dried.',
  'Done, the invoice can go.',
  'It was the batteries. It is always the batteries.',
];

/** The lists have lengths without a common factor, so that it takes years until a day repeats. */
const from = <Item>(list: readonly Item[], number: number): Item => list[number % list.length] as Item;

/** A visit is announced, answered and reported. */
function visit(midnight: number, number: number): Line[] {
  // Minutes after midnight. Visits start 75 minutes apart from 7:20, moved by up to 24 minutes so
  // that the days look uneven. Visit 8 is the second of its day: 440 + 75 + 56 % 25 = 521, which
  // is 8:41.
  const begins = 7 * 60 + 20 + (number % VISITS_A_DAY) * 75 + ((number * 7) % 25);
  const at = (minutes: number) => new Date(midnight + (begins + minutes) * MINUTE_MS).toISOString();
  // The added step breaks the strict alternation after every five visits: numbers 4 and 5 both
  // give the first name, as 4 + 0 and 5 + 1 are even.
  const who = from(PEOPLE, number + Math.floor(number / 5));
  // The answer comes 2 to 5 minutes after the call and the report 50 to 58 minutes after it. A
  // report may be later than the next call; inOrder sorts that out.
  return [
    ['Tomas', at(0), `${who}, ${from(PLACES, number)} has ${from(TROUBLES, number)}. Can you go?`],
    [who, at(2 + (number % 4)), from(ANSWERS, number)],
    [who, at(50 + (number % 9)), from(REPORTS, number)],
  ];
}

/** With 5,040 messages. */
export function dispatchTalk(): Talk {
  // Day 0 is the oldest at workday 240 and the last is workday 1, so nothing is generated for
  // today. Visits are numbered on across the days, from 0 to 1,679.
  const lines = Array.from({ length: DAYS }, (_, day) => {
    const midnight = Date.parse(workday(DAYS - day, '00:00'));
    return Array.from({ length: VISITS_A_DAY }, (_, slot) => visit(midnight, day * VISITS_A_DAY + slot));
  });
  // The lines are nested by day and by visit, and flat(2) removes just those two levels, leaving
  // each line whole.
  return {
    channel: 'dispatch',
    about: 'Who drives where, and how it went',
    people: ['Tomas', 'Nora', 'Priya', 'Ben', 'Jonas'],
    mutedBy: ['Nora'],
    lines: lines.flat(2),
  };
}
