/**
 * What counts in a meeting is when something was recorded, not when it arrives: lines fail, lids close, and devices send later
 * what they have. So pieces of sound and pressed buttons tell how long ago that was, and everything is put on the server's clock.
 * Times are in milliseconds.
 */
export type Span = { from: number; to: number };
/** `isSpoken`: somebody said “Sibbo, pause”, and it stands in the recording itself. */
export type Pause = { from: number; to: number | null; isSpoken: boolean };

type Piece = {
  /** Its number. A run of pieces begins with the second of the meeting in which it was begun, and then counts on. */
  seq: number;
  seconds: number;
  /** How long ago it ended. Phones that recorded while their page was gone cannot tell. */
  secondsAgo?: number | undefined;
};

/** Between two pieces of a run. */
const MOST_GAP_MS = 1000;
/** Whoever presses a button is heard a moment later, on slow lines by so much. */
const LATE_MS = 2000;

export const momentAgo = (now: number, secondsAgo: number): number => now - secondsAgo * 1000;

/** When a piece was recorded. `before`: the piece with the number before its own, if there is one. */
export function recordedSpan(
  { seq, seconds, secondsAgo }: Piece,
  { now, createdAt, before }: { now: number; createdAt: number; before: Span | undefined },
): Span {
  const length = seconds * 1000;
  const latest = now - length;
  const told = secondsAgo === undefined ? undefined : momentAgo(now, secondsAgo) - length;
  // Each piece is on its way for another time, but those of a run follow each other at once.
  const from = before
    ? Math.min(Math.max(told ?? before.to, before.to), before.to + MOST_GAP_MS)
    : (told ?? createdAt + seq * 1000);
  const begins = Math.min(from, latest);
  return { from: begins, to: begins + length };
}

/** How much of it the others cover together. */
export function coveredMs({ from, to }: Span, others: readonly Span[]): number {
  let [covered, reached] = [0, from];
  for (const other of others.toSorted((one, next) => one.from - next.from)) {
    covered += Math.max(0, Math.min(other.to, to) - Math.max(other.from, reached));
    reached = Math.max(reached, other.to);
  }
  return covered;
}

/** Whether nobody wanted this moment to be recorded. */
export const isPausedAt = (moment: number, pauses: readonly Pause[]): boolean =>
  pauses.some(
    ({ from, to, isSpoken }) =>
      moment >= (isSpoken ? from : from + LATE_MS) && moment < (to ?? Infinity) - LATE_MS,
  );

/** Whether all of it falls into a pause. Of what only begins or ends there, each line is looked at. */
export const isWhollyPaused = (span: Span, pauses: readonly Pause[]): boolean =>
  pauses.some((pause) => isPausedAt(span.from, [pause]) && isPausedAt(span.to, [pause]));

/** Whether something was recorded once the meeting had ended. */
export const isAfterEnd = ({ from }: Pick<Span, 'from'>, endedAt: number | null): boolean =>
  endedAt !== null && from >= endedAt + LATE_MS;
