import type { Query } from '@tanstack/react-query';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { appQueryCache, showsAlready } from '../query-cache.ts';
import { sleep } from '../sleep.ts';
import { isStaleOn, mayBeStaleOn } from './stale-on.ts';

/** Long enough for what follows one change, such as that its reader has read it, too short to be noticed. */
const GATHER_MS = 150;
/** Queries that name no events are read again often enough to be right, and not so often that it matters. */
const GATHER_UNNAMED_MS = 5000;
const LONGEST_ROUND_MS = 500;

type IsStale = (query: Query) => boolean;

type Refresher = {
  /** Reads again what the event makes stale. */
  after: (event: LiveEvent) => void;
  /** Reads again whatever the page shows. */
  all: () => void;
};

export function createRefresher(): Refresher {
  const named = refreshInRounds(GATHER_MS);
  const unnamed = refreshInRounds(GATHER_UNNAMED_MS);
  return {
    after: (event) => {
      named((query) => isStaleOn(query, event) && !showsAlready(query, event));
      unnamed((query) => mayBeStaleOn(query, event));
    },
    all: () => named(() => true),
  };
}

/**
 * Reads stale queries again in rounds: a change of many records brings hundreds of events that make the same few
 * queries stale. A round waits for the answers of the one before, since asking again would throw those away and a steady
 * flow of events would leave the screen as it is; it does not wait for slow ones.
 */
function refreshInRounds(gatherMs: number): (isStale: IsStale) => void {
  let rules: IsStale[] = [];
  let isBusy = false;

  const runRound = async () => {
    await sleep(gatherMs);
    const now = rules;
    rules = [];
    const isNowStale: IsStale = (query) => now.some((isStale) => isStale(query));
    for (const query of appQueryCache.getQueryCache().findAll({ predicate: isNowStale })) {
      // What is on its way may have left the server before the news.
      if (isKeptUnderway(query))
        void query.promise?.then(() => add((other) => other === query)).catch(() => {});
    }
    const answers = appQueryCache.invalidateQueries({ predicate: isNowStale });
    await Promise.race([answers, sleep(LONGEST_ROUND_MS)]);
    if (rules.length > 0) void runRound();
    else isBusy = false;
  };

  const add = (isStale: IsStale) => {
    rules.push(isStale);
    if (isBusy) return;
    isBusy = true;
    void runRound();
  };
  return add;
}

/** The cache asks anew only for what is on the screen and has shown something before; all else it waits for. */
const isKeptUnderway = (query: Query): boolean =>
  query.state.fetchStatus !== 'idle' && !(query.isActive() && query.state.data !== undefined);
