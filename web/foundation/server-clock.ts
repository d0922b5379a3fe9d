import { apiPath } from '#shared/api-path.ts';

/**
 * What ends, ends by the server's clock, and the device's may be minutes off. The difference is measured when an answer
 * arrives: the time that stands in it is old soon after.
 */
const SAME_CLOCK_MS = 1000;

let ahead: number | null = null;
const heard = new WeakSet<object>();

/** An answer that has not changed comes from the page's own memory: that one says nothing any more. */
export function hearServerClock(answer: { now: string }): void {
  if (heard.has(answer)) return;
  heard.add(answer);
  const measured = Date.parse(answer.now) - Date.now();
  const isSameClock = ahead !== null && Math.abs(measured - ahead) < SAME_CLOCK_MS;
  // The fastest answer measures best.
  ahead = isSameClock ? Math.max(ahead ?? measured, measured) : measured;
}

/** Every answer carries the second in which it left, and may have been on its way for a while. */
const COARSE_MS = 3000;

/** The same by the `Date` of any answer: enough to know a clock that is wrong. */
export function hearDate(date: string | null): void {
  const measured = Date.parse(date ?? '') - Date.now();
  const isWrong = Math.abs(measured - (ahead ?? 0)) > COARSE_MS;
  if (isWrong || (ahead !== null && measured > ahead)) ahead = measured;
}

/** A moment of the server's, by the clock of this device. */
export const onThisClock = (serverTime: number): number => serverTime - (ahead ?? 0);

/** The same for a time as it stands in an answer. */
export const momentHere = (time: string | null | undefined): number => onThisClock(Date.parse(time ?? ''));

export const serverNow = (): number => Date.now() + (ahead ?? 0);

/** The same as a date. What people plan begins with it: the server does it by its own clock. */
export const rightNow = (): Date => new Date(serverNow());

const PATIENCE_MS = 5000;

/** The server's time to the second, as it stands on its answer to that path. Null where nobody answers now. */
export async function readServerClock(path: string): Promise<number | null> {
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const { headers } = await fetch(apiPath(path), { cache: 'no-store', signal });
    return Date.parse(headers.get('date') ?? '') || null;
  } catch {
    return null;
  }
}
