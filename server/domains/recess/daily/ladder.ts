/** The Daily Word Ladder: from one word to another, a letter at a time. */
import type { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { daysAfter } from '#server/core/days.ts';
import { Refusal } from '#server/core/refusal.ts';
import { postText } from '#server/domains/chat/public/post-text.ts';
import { type Ladder, makeLadder, whyNotNext } from '#server/domains/group-games/public/word-ladder.ts';
import { readWords } from '#server/domains/group-games/public/word-list.ts';
import type { DailyLadder } from '#shared/records/recess.ts';
import type { dailyLadderPostRule, dailyLadderRule } from '#shared/rules/games.ts';
import { chanceOf, dayOfPuzzle, madeForDay } from './puzzle-day.ts';

const ladderOf = madeForDay((day) => makeLadder(chanceOf(`ladder of ${day}`)));

export async function ladderFor(member: Member): Promise<DailyLadder> {
  await readWords();
  const { membershipId } = member;
  const day = dayOfPuzzle(member);
  const results = all<{ day: string; steps: number }>(
    sql`select day, steps from ladderResults where membershipId = ${membershipId} order by day desc`,
  );
  const today = results.find((result) => result.day === day);
  return {
    day,
    ...ladderOf(day),
    streak: streakUntil(
      day,
      results.map((result) => result.day),
    ),
    best: results.length > 0 ? Math.min(...results.map(({ steps }) => steps)) : null,
    result: today ? { done: true, steps: today.steps } : null,
  };
}

/** How many days in a row there is one. `days`: the latest first. Today is not over yet, so it can be missing. */
function streakUntil(today: string, days: readonly string[]): number {
  const last = days[0] === today ? today : daysAfter(today, -1);
  const broken = days.findIndex((day, place) => day !== daysAfter(last, -place));
  return broken === -1 ? days.length : broken;
}

/** The first time counts: when its answer was lost, it comes again. */
export async function climb(
  member: Member,
  { steps, day: given }: z.output<typeof dailyLadderRule>,
): Promise<void> {
  await readWords();
  const day = dayOfPuzzle(member, given);
  check(ladderOf(day), steps);
  const { membershipId, organizationId } = member;
  write(() => {
    run(
      sql`insert into ladderResults values (${membershipId}, ${day}, ${organizationId}, ${steps.length})
          on conflict do nothing`,
    );
  });
}

/** The refusal names the step as a field, and the page marks it. What is missing is none of the entered steps. */
function check({ from, to }: Ladder, steps: readonly string[]): void {
  let last = from;
  for (const [place, step] of steps.entries()) {
    const word = step.toLowerCase();
    const why = last === to ? `You had arrived at “${to}” before.` : whyNotNext(last, word);
    if (why) throw new Refusal(422, 'invalid', why, [`steps.${place}`]);
    last = word;
  }
  if (last !== to) throw new Refusal(422, 'invalid', `Go on until you arrive at “${to}”.`, ['steps']);
}

/**
 * Tells how far it was and not the way, which others still want to find. Pressed twice, it is one message; whoever deleted
 * that can post it again.
 */
export function postLadder(
  member: Member,
  { conversationId, day: given }: z.output<typeof dailyLadderPostRule>,
): void {
  const day = dayOfPuzzle(member, given);
  const result = get<{ steps: number }>(
    sql`select steps from ladderResults where membershipId = ${member.membershipId} and day = ${day}`,
  );
  if (!result) throw new Refusal(409, 'not_done', 'Finish the ladder first.');
  const text = `Daily Word Ladder: done in ${result.steps} steps. Par is ${ladderOf(day).par}.\n${'■'.repeat(result.steps)}`;
  const key = `ladder-${day}`;
  const { deleted } = get<{ deleted: number }>(
    sql`select count(*) as deleted from messages
        where authorId = ${member.membershipId} and conversationId = ${conversationId}
          and clientKey between ${key} and ${`${key}~`} and deletedAt is not null`,
  ) ?? { deleted: 0 };
  postText(member, conversationId, text, { clientKey: deleted > 0 ? `${key}-${deleted}` : key });
}
