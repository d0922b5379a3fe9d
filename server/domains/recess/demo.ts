/** Some weeks of breaks at the demo company, so that its Recess page tells something. */
import { nowInMs } from '#server/core/clock.ts';
import { insert } from '#server/core/database.ts';
import { dayAt, daysAfter } from '#server/core/days.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';

/** Of the days before today, the latest first. */
const LADDERS = { Nora: [5, 4, 6], Ben: [4, 5, 5, 7, 4, 6], Priya: [6] };
const WARMUPS = { Nora: [7, 6, 8, 5, 6, 7, 4, 6, 5], Ben: [6, 5] };

export function writeDemoRecess(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const today = dayAt(nowInMs(), 'UTC');
  const resultsOf = (results: Readonly<Record<string, readonly number[]>>) =>
    Object.entries(results).flatMap(([name, numbers]) =>
      numbers.map((number, place) => ({
        number,
        result: { membershipId: idOf(name), day: daysAfter(today, -1 - place), organizationId },
      })),
    );
  for (const { result, number: steps } of resultsOf(LADDERS)) insert('ladderResults', { ...result, steps });
  for (const { result, number: score } of resultsOf(WARMUPS)) {
    insert('warmupResults', { ...result, score, seconds: 100 - 5 * score });
  }
}
