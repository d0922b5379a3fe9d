import type { Member } from '#server/core/accounts.ts';
import { daysAfter } from '#server/core/days.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { Random } from '#server/domains/group-games/public/chance.ts';
import { todayOf } from '#server/domains/settings/public/vavado-settings.ts';

/** The day whose puzzle somebody solved. Yesterday's still counts: they may have begun before midnight. */
export function dayOfPuzzle({ organizationId }: Member, day?: string): string {
  const today = todayOf(organizationId);
  if (day === undefined || day === today || day === daysAfter(today, -1)) return day ?? today;
  throw new Refusal(409, 'moved_on', 'This puzzle is over. There is a new one today.');
}

/** Chance that comes out the same for the same text, on every computer. */
export function chanceOf(text: string): Random {
  let state = 2_166_136_261;
  for (const letter of text) state = Math.imul(state ^ letter.charCodeAt(0), 16_777_619);
  return () => {
    state = (state + 0x6d_2b_79_f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const MOST_DAYS = 4;

/** Keeps what was made for the latest days: every member of every team asks for the same. */
export function madeForDay<Made>(make: (day: string) => Made): (day: string) => Made {
  const made = new Map<string, Made>();
  return (day) => {
    const known = made.get(day) ?? make(day);
    made.set(day, known);
    const [oldest = day] = made.keys();
    if (made.size > MOST_DAYS) made.delete(oldest);
    return known;
  };
}
