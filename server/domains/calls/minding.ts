/** Ends what ends by itself: ringing, calls in which nobody talks, and the part of whoever is silently gone. */
import { nowInMs, whenClockMoves } from '#server/core/clock.ts';
import { all, sql, whenWritten, write } from '#server/core/database.ts';
import { beginBeats, silentAt } from './beats.ts';
import { type CallRow, callRow, endCall, peopleOf } from './calls.ts';
import { isStranded, leaveCall, stopRinging } from './life.ts';

/** Two people may miss each other for a moment, or one of them comes back. */
const QUIET_MS = 2 * 60_000;
/** Sign-ins end without telling, so no call is left alone for longer. */
const LONGEST_REST_MS = 60_000;
const LEAST_REST_MS = 200;

let timer: NodeJS.Timeout | undefined;
let isMinding = false;

/** Returns what stops it. */
export function mindCalls(): () => void {
  isMinding = true;
  beginBeats();
  look();
  const forget = whenClockMoves(look);
  return () => {
    isMinding = false;
    forget();
    clearTimeout(timer);
  };
}

/** One transaction of something that people do in a call. */
export const change = <Result>(work: () => Result extends PromiseLike<unknown> ? never : Result): Result =>
  write(() => {
    whenWritten(look);
    return work();
  });

/** After every change: no timer runs while there is no call. */
export function look(): void {
  clearTimeout(timer);
  if (!isMinding) return;
  let rest = LONGEST_REST_MS;
  try {
    rest = endWhatIsOver();
  } catch (error) {
    // A full disk passes. Until then calls go on.
    console.error(error);
  }
  if (rest < Infinity) timer = setTimeout(look, Math.max(LEAST_REST_MS, Math.min(rest, LONGEST_REST_MS)));
}

/** Answers in how many milliseconds something else may be over. */
export function endWhatIsOver(): number {
  const running = () => all<CallRow>(sql`select * from calls where endedAt is null`);
  const isOver = running().some((call) => endsOf(call).some((at) => at <= nowInMs()));
  if (isOver) write(() => running().forEach(endIn));
  return Math.min(...running().flatMap(endsOf)) - nowInMs();
}

/** When something of the call is over, unless something happens before. */
function endsOf({ id, quietSince }: CallRow): number[] {
  const people = peopleOf(id).flatMap((person) => {
    if (person.ringsUntil !== null) return Date.parse(person.ringsUntil);
    if (person.state !== 'joined') return [];
    return person.held === 0 || isStranded(id, person) ? silentAt(id, person.membershipId) : [];
  });
  // Somebody has to look in again, whatever happens.
  const latest = nowInMs() + LONGEST_REST_MS;
  return [latest, ...people, ...(quietSince === null ? [] : [Date.parse(quietSince) + QUIET_MS])];
}

function endIn(call: CallRow): void {
  for (const person of peopleOf(call.id)) {
    const { membershipId, ringsUntil, state, held } = person;
    if (ringsUntil !== null && Date.parse(ringsUntil) <= nowInMs()) stopRinging(call, person, false);
    const isOut = state === 'joined' && (held === 0 || isStranded(call.id, person));
    if (isOut && silentAt(call.id, membershipId) <= nowInMs()) leaveCall(call, membershipId, false);
  }
  const quietSince = callRow(call.id)?.quietSince;
  if (quietSince && Date.parse(quietSince) + QUIET_MS <= nowInMs()) endCall(call.id, 'alone');
}
