/** What the page does with each live event. */
import type { LiveEvent } from '#shared/records/live-events.ts';
import { refreshDesktopBadge, showDesktopPush } from './desktop-push.ts';
import { markOnline } from './presence.ts';
import { typingRegistry } from './typing.ts';

type Listener = (event: LiveEvent) => void;

const listeners = new Set<Listener>();

/** Hears every event at once, before the queries that it makes stale are read again. Returns what ends it. */
export function onLiveEvent(listener: Listener): () => void {
  // Its own function for each call: the same listener may be added in two places and removed in one.
  const hear: Listener = (event) => listener(event);
  listeners.add(hear);
  return () => void listeners.delete(hear);
}

export function takeLiveEvent(event: LiveEvent, refresh: (event: LiveEvent) => void): void {
  for (const listener of listeners) {
    try {
      listener(event);
    } catch (error) {
      // One feature's failure must not keep the others from the news.
      reportError(error);
    }
  }
  const isNewMessage = event.type === 'message' && !event.onlyChanged;
  if (event.type === 'typing') typingRegistry.add(event);
  if (isNewMessage) typingRegistry.clearFor(event.conversationId);
  if (event.type === 'presence') markOnline(event.membershipId, event.online);
  if (event.type === 'push') showDesktopPush(event.push);
  if (isNewMessage || event.type === 'notification') refreshDesktopBadge();
  refresh(event);
}
