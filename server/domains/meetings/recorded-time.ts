/**
 * What counts in a meeting is when something was recorded, not when it arrives: lines fail, lids close, and devices send later
 * what they have. So pieces of sound and pressed buttons tell how long ago that was, and everything is put on the server's clock.
 * Times are in milliseconds.
 */
export type Span = { from: number; to: number };
/** `late`: so much later than it was may sound seem to be that still counts. */
export type Pause = { from: number; to: number | null; late: number };

/**
 * Each request is on its way for another time. `spoken`: “Sibbo, pause” stands in the recording itself. `own`: whoever pressed it has
 * recorded nothing since, so what seems to be later was only long on its way.
 */
export const LATE_MS = { spoken: 0, pressed: 2000, own: 60_000 };

type Piece = {
  /** Its number. A run of pieces begins with the second of the meeting in which it was begun, and then counts on. */
  seq: number;
  seconds: number;
  /** How long ago it ended. Phones that recorded while their page was gone cannot tell. */
  secondsAgo?: number | undefined;
};

/** Between two pieces of a run. */
const MOST_GAP_MS = 1000;

export const momentAgo = (now: number, secondsAgo: number): number => now - secondsAgo * 1000;

type Known = {
  now: number;
  createdAt: number;
  /** The pieces with the numbers before and after its own, if they are there. */
  before?: Span | undefined;
  after?: Span | undefined;
  /** What people pressed, and said. */
  pauses?: readonly Pick<Pause, 'from' | 'to'>[];
};

/** When a piece was recorded. */
export function recordedSpan(
  { seq, seconds, secondsAgo }: Piece,
  { now, createdAt, before, after, pauses = [] }: Known,
): Span {
  const length = seconds * 1000;
  const latest = now - length;
  const told = secondsAgo === undefined ? undefined : momentAgo(now, secondsAgo) - length;
  // Each piece is on its way for another time, but those of a run follow each other at once.
  const from = before
    ? told === undefined
      ? afterPause(before.to, pauses)
      : Math.min(Math.max(told, before.to), before.to + MOST_GAP_MS)
    : (told ?? createdAt + seq * 1000);
  const begins = Math.min(from, latest, after ? after.from - length : Infinity);
  return { from: begins, to: begins + length };
}

/** Phones count on after a pause, at whose beginning they end a piece. */
const afterPause = (moment: number, pauses: NonNullable<Known['pauses']>): number =>
  pauses.find(({ from, to }) => to !== null && moment >= from - LATE_MS.pressed && moment < to)?.to ?? moment;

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
    ({ from, to, late }) =>
      moment >= from + late && moment < (to ?? Infinity) - Math.max(late, LATE_MS.pressed),
  );

/** Whether all of it falls into a pause. Of what only begins or ends there, each line is looked at. */
export const isWhollyPaused = (span: Span, pauses: readonly Pause[]): boolean =>
  pauses.some((pause) => isPausedAt(span.from, [pause]) && isPausedAt(span.to, [pause]));

/** Whether something was recorded once the meeting had ended. */
export const isAfterEnd = (
  { from }: Pick<Span, 'from'>,
  endedAt: number | null,
  late = LATE_MS.pressed,
): boolean => endedAt !== null && from >= endedAt + late;
