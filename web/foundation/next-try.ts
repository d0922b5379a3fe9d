import { waitAfter } from '#shared/wait-after.ts';
import { onComeBack } from './come-back.ts';
import { waitOrAbort } from './wait-or-abort.ts';

type Waits = {
  firstMs?: number;
  longestMs?: number;
  /** Somebody knows better, or nobody waits for it any more. */
  signal?: AbortSignal | undefined;
};

/**
 * The wait between two tries of what has to get through: after 1, 2, 4, … seconds, and at once whenever there is new hope for a
 * connection. `failures`: how many others there were in a row before the one just now.
 */
export async function untilNextTry(
  failures: number,
  { firstMs = 1000, longestMs = 30_000, signal }: Waits = {},
): Promise<void> {
  const hope = new AbortController();
  onComeBack(() => hope.abort(), hope.signal);
  const ends = signal ? AbortSignal.any([signal, hope.signal]) : hope.signal;
  await waitOrAbort(waitAfter(failures, firstMs, longestMs), ends);
  hope.abort();
}
