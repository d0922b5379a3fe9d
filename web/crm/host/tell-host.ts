/** What the CRM's page hears of the app in its frame without asking. */
import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { postToCrmHost } from '#web/foundation/host/crm-embed.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { readNotifications } from '#web/notifications/public/queries.ts';

export function useTellHost(): void {
  const count = useChatSidebar().data?.myWork.notifications;
  useEffect(() => {
    if (count !== undefined) postToCrmHost({ v: 1, type: 'varno:badge', count });
  }, [count]);

  const { pathname, search } = useLocation();
  const path = pathname + search;
  useEffect(() => postToCrmHost({ v: 1, type: 'varno:nav', path }), [path]);

  useEffect(() => {
    const look = newsTeller();
    void look();
    return onLiveEvent(({ type }) => {
      if (type === 'notification') void look();
    });
  }, []);
}

/** What somebody says to the person, or gives them to do. */
const TOLD: readonly string[] = ['mention', 'direct', 'thread_reply', 'ticket_discussion', 'assigned'];

/** Each call tells what is new since the one before. What was there at the beginning is no news. */
export function newsTeller(): () => Promise<void> {
  /** Nothing until they could be read once. */
  let seen: Set<string> | undefined;
  let last = Promise.resolve();
  const look = async () => {
    const items = await readNotifications().catch(() => undefined);
    if (!items) return;
    const known = seen;
    seen = new Set([...(known ?? []), ...items.map(({ id }) => id)]);
    const isNew = items.filter(({ id, read }) => known && !known.has(id) && !read);
    for (const { id, kind, conversation, ticket } of isNew.toSorted((a, b) => (a.at < b.at ? -1 : 1))) {
      if (!TOLD.includes(kind)) continue;
      const [conversationId, ticketId] = [conversation?.id ?? null, ticket?.id ?? null];
      postToCrmHost({ v: 1, type: 'varno:notify', id, kind, conversationId, ticketId });
    }
  };
  // One after the other, or two of them would tell the same.
  return () => (last = last.then(look));
}
