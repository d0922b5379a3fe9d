import { useEffect } from 'react';
import { useLocation } from 'react-router';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { isLookedAt, whenLookedAt } from '#web/foundation/looking.ts';
import { popupStore } from '../cards/popup-store.ts';
import { markNewsRead, readNotifications } from '../public/queries.ts';
import { cardsInWindow, dropFromWindow } from './card-window.ts';

/** By then what has just come is drawn. */
const DRAWN_MS = 1000;

/**
 * What the person has before them is no news. Conversations have marks of their own; tickets, threads and messages about which there is
 * something new, such as an answered request, have none.
 */
export function useReadOnScreen(): void {
  const { pathname, search } = useLocation();
  const isPlace = /^\/app\/(tickets|chat)\/./.test(pathname);
  useEffect(() => {
    if (!isPlace) return undefined;
    let unread: NotificationItem[] = [];
    let isHere = true;
    const markSeen = () => {
      const seen = isLookedAt() ? unread.filter((item) => isBefore(item, pathname, search)) : [];
      if (seen.length === 0) return;
      unread = unread.filter((item) => !seen.includes(item));
      markNewsRead({ ids: seen.map(({ id }) => id) }).catch(() => {});
    };
    const read = async () => {
      const items = await readNotifications();
      // They may have gone elsewhere meanwhile.
      if (!isHere) return;
      unread = items.filter((item) => !item.read);
      markSeen();
    };
    let timer: ReturnType<typeof setTimeout>;
    const readIn = (ms: number) => {
      clearTimeout(timer);
      timer = setTimeout(() => void read().catch(() => {}), ms);
    };
    const readSoon = () => readIn(DRAWN_MS);
    // Whoever opens a ticket or a thread has no more use for its card; messages first have to be drawn.
    readIn(pathname.startsWith('/app/tickets/') || search.includes('thread=') ? 0 : DRAWN_MS);
    const stops = [
      whenLookedAt(readSoon),
      // Also what comes while they look.
      onLiveEvent(({ type }) => type === 'notification' && readSoon()),
    ];
    document.addEventListener('scrollend', markSeen, true);
    return () => {
      isHere = false;
      clearTimeout(timer);
      for (const stop of stops) stop();
      document.removeEventListener('scrollend', markSeen, true);
    };
  }, [isPlace, pathname, search]);
}

function isBefore(
  { ticket, threadId, message }: NotificationItem,
  pathname: string,
  search: string,
): boolean {
  if (ticket) return pathname === `/app/tickets/${ticket.id}`;
  if (threadId) return new URLSearchParams(search).get('thread') === threadId;
  const row = message && document.getElementById(`msg-${message.id}`)?.getBoundingClientRect();
  return Boolean(row && row.height > 0 && row.bottom > 0 && row.top < innerHeight);
}

/** Cards of what the person has read meanwhile, wherever they did. */
export async function dropReadCards(): Promise<void> {
  if (popupStore.list().length + cardsInWindow().length === 0) return;
  const items = await readNotifications().catch(() => []);
  const read = new Set(items.filter((item) => item.read).map(({ id }) => id));
  for (const { card, isHeld } of popupStore.list()) {
    if (!isHeld && read.has(card.notificationId)) popupStore.remove(card.notificationId);
  }
  dropFromWindow(cardsInWindow().filter((id) => read.has(id)));
}
