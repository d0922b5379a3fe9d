/** The Brain Warm-up: eight quick puzzles. What comes of it is for the person alone. */
import type { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import type { DailyWarmup, WarmupAnswer, WarmupDay } from '#shared/records/recess.ts';
import type { dailyWarmupRule } from '#shared/rules/games.ts';
import { warmupHistoryDays } from '#shared/vocabulary/games.ts';
import { chanceOf, dayOfPuzzle, madeForDay } from './puzzle-day.ts';
import { makeWarmup } from './warmup-puzzles.ts';

/**
 * The text before the date gives the warm-up its own chance, apart from the ladder's of that day.
 * What is kept holds the right answers too, so warmupFor has to take them off.
 */
const warmupOf = madeForDay((day) => makeWarmup(chanceOf(`warm-up of ${day}`)));

export function warmupFor(member: Member): DailyWarmup {
  const { membershipId } = member;
  const day = dayOfPuzzle(member);
  const recent = all<WarmupDay & { seconds: number }>(
    sql`select day, score, seconds from warmupResults where membershipId = ${membershipId}
        order by day desc limit ${warmupHistoryDays}`,
  );
  // The rows come latest first, so the limit does not cut off today's.
  const today = recent.find((result) => result.day === day);
  // The best is of all days, not just the recent ones. Without any rows, max still gives one row,
  // with null in it.
  const { best } = get<{ best: number | null }>(
    sql`select max(score) as best from warmupResults where membershipId = ${membershipId}`,
  ) ?? { best: null };
  return {
    day,
    today: today ? { score: today.score, seconds: today.seconds } : null,
    best,
    recent: recent.map(({ day, score }) => ({ day, score })),
    puzzles: warmupOf(day).map(({ puzzle }) => puzzle),
  };
}

/** The first time counts: when its answer was lost, it comes again. */
export function answerWarmup(
  member: Member,
  { answers, seconds, day: given }: z.output<typeof dailyWarmupRule>,
): void {
  const day = dayOfPuzzle(member, given);
  // Answers belong to questions by place alone. A list that is too short gives undefined for the
  // rest, which counts as wrong.
  const score = warmupOf(day).filter(({ right }, place) => isSame(right, answers[place])).length;
  const { membershipId, organizationId } = member;
  write(() => {
    run(
      sql`insert into warmupResults values (${membershipId}, ${day}, ${organizationId}, ${score}, ${seconds})
          on conflict do nothing`,
    );
  });
}

/** Squares are remembered in any order. */
function isSame(right: WarmupAnswer, given: WarmupAnswer | undefined): boolean {
  // Only a grid has a list as its answer. The others must be equal in type too: “12” is not 12.
  if (!Array.isArray(right) || !Array.isArray(given)) return right === given;
  // The right cells all differ, so the same length and each one found leave no room for repeats:
  // 1, 1, 2 fails against 1, 2, 3.
  return right.length === given.length && right.every((cell) => given.includes(cell));
}
