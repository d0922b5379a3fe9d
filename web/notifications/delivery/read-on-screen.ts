import { useEffect } from 'react';
import { useLocation } from 'react-router';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { isLookedAt, whenLookedAt } from '#web/foundation/looking.ts';
import { popupStore } from '../cards/popup-store.ts';
import { markNewsRead, readNotifications } from '../public/queries.ts';
import { cardsInWindow, dropFromWindow } from './card-window.ts';

/** What the person has before them is no news. Conversations have marks of their own; tickets and threads have none. */
export function useReadOnScreen(): void {
  const { pathname, search } = useLocation();
  useEffect(() => {
    const place = placeOf(pathname, search);
    if (!place) return undefined;
    const read = async () => {
      const unread = (await readNotifications()).filter((item) => !item.read && isAt(item, place));
      const ids = unread.map(({ id }) => id);
      if (ids.length > 0 && isLookedAt()) await markNewsRead({ ids });
    };
    const tryToRead = () => void read().catch(() => {});
    if (isLookedAt()) tryToRead();
    return whenLookedAt(tryToRead);
  }, [pathname, search]);
}

type UnmarkedPlace = { ticketId: string } | { threadId: string };

function placeOf(pathname: string, search: string): UnmarkedPlace | null {
  const ticketId = /^\/app\/tickets\/([^/]+)$/.exec(pathname)?.[1];
  if (ticketId) return { ticketId };
  const threadId = pathname.startsWith('/app/chat/') && new URLSearchParams(search).get('thread');
  return threadId ? { threadId } : null;
}

const isAt = ({ ticket, threadId }: NotificationItem, place: UnmarkedPlace): boolean =>
  'ticketId' in place ? ticket?.id === place.ticketId : threadId === place.threadId;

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
