/**
 * What people should hear of before the page can show it: the cards' code comes once the first screen stands, and their
 * settings a moment later.
 */
import type { LiveEvent } from '#shared/records/live-events.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';

export type PopupNews = Extract<LiveEvent, { type: 'popup' }>;

/** What is older is no news any more. */
const LASTS_MS = 60_000;

let show: ((news: PopupNews) => void) | undefined;
let early: { news: PopupNews; at: number }[] = [];

/** From the page's beginning. */
export function hearNews(): void {
  onLiveEvent((event) => {
    if (event.type !== 'popup') return;
    if (show) show(event);
    // The desktop app has told of it by itself.
    else if (!varnoDesktop) {
      const now = Date.now();
      early = [...early.filter(({ at }) => at > now - LASTS_MS), { news: event, at: now }];
    }
  });
}

/** Hands over what there is and what comes. Returns what ends that. */
export function showNewsWith(take: (news: PopupNews) => void): () => void {
  const since = Date.now() - LASTS_MS;
  show = take;
  for (const { news, at } of early.splice(0)) if (at > since) take(news);
  return () => {
    show = undefined;
  };
}
