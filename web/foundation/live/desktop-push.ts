/** Notifications and the app's badge in the desktop app. Elsewhere none of this does anything. */
import type { PushPayload } from '#shared/records/live-events.ts';
import { POPUP_KINDS, TONE_IDS } from '#shared/vocabulary/notifications.ts';
import { varnoDesktop } from '../host.ts';
import { isLookedAt, isOnScreen } from '../looking.ts';
import { appQueryCache } from '../query-cache.ts';
import { playTone } from './play-tone.ts';
import { readBadge } from './queries.ts';

const BADGE_DELAY_MS = 1500;

let tellsOf: string | null = null;
let badgeTimer: ReturnType<typeof setTimeout> | undefined;

/** Of which organization the page's own pop-up cards tell the news that they can; null while they tell none. */
export function setAppActive(organizationId: string | null): void {
  tellsOf = organizationId;
}

export function showDesktopPush(push: PushPayload): void {
  if (!varnoDesktop) return;
  const { data = {} } = push;
  // It rings in the page itself, and shows there over everything.
  const isCall = data.kind === 'call';
  const hasCard =
    tellsOf !== null && tellsOf === data.orgId && POPUP_KINDS.some((kind) => kind === data.kind);
  if (hasCard || isOnScreen(data) || (isCall && isLookedAt())) {
    refreshDesktopBadge(0);
    return;
  }
  varnoDesktop.notify(push);
  const tone = TONE_IDS.find((id) => id === push.tone);
  if (push.sound && tone && !isCall) playTone(tone);
}

/** Calls that follow each other within the delay become one. */
export function refreshDesktopBadge(delay = BADGE_DELAY_MS): void {
  const desktop = varnoDesktop;
  if (!desktop) return;
  clearTimeout(badgeTimer);
  badgeTimer = setTimeout(() => {
    readBadge().then(
      ({ badge }) => desktop.setBadge(badge),
      () => {},
    );
  }, delay);
}

/** Follows what the badge counts. Returns what stops it. */
export function keepBadgeFresh(): () => void {
  if (!varnoDesktop) return () => {};
  const refreshNow = () => refreshDesktopBadge(0);
  addEventListener('focus', refreshNow);
  const unsubscribe = appQueryCache.getQueryCache().subscribe((change) => {
    const hasNewData = change.type === 'updated' && change.action.type === 'success';
    if (hasNewData && change.query.meta?.inBadge) refreshDesktopBadge();
  });
  return () => {
    removeEventListener('focus', refreshNow);
    unsubscribe();
  };
}
