import { partialMatchKey, type QueryClient, type QueryKey } from '@tanstack/react-query';

const GATHER_MS = 50;
const LONGEST_ROUND_MS = 500;

/**
 * Reads stale queries again in rounds: a change of many records brings hundreds of events that name the same few
 * queries. A round waits for the answers of the one before, since asking again would throw those away and a steady
 * flow of events would leave the screen as it is; it does not wait for slow ones.
 */
export function createRefresher(queries: QueryClient): (keys: readonly QueryKey[]) => void {
  let stale: QueryKey[] = [];
  let isBusy = false;

  const runRound = async () => {
    const keys = stale;
    stale = [];
    const answers = queries.invalidateQueries({
      predicate: ({ queryKey }) => keys.some((key) => partialMatchKey(queryKey, key)),
    });
    await Promise.race([answers, pause(LONGEST_ROUND_MS)]);
    if (stale.length > 0) void runRound();
    else isBusy = false;
  };

  return (keys) => {
    stale.push(...keys);
    if (isBusy || stale.length === 0) return;
    isBusy = true;
    setTimeout(() => void runRound(), GATHER_MS);
  };
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
