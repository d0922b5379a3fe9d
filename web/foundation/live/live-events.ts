/** What the page does with each live event. */
import type { QueryClient, QueryKey } from '@tanstack/react-query';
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

export function takeLiveEvent(
  event: LiveEvent,
  queries: QueryClient,
  refresh: (keys: readonly QueryKey[]) => void,
): void {
  for (const listener of listeners) {
    try {
      listener(event);
    } catch (error) {
      // One feature's failure must not keep the others from the news.
      reportError(error);
    }
  }
  if (event.type === 'typing') typingRegistry.add(event);
  if (event.type === 'message') typingRegistry.clearFor(event.conversationId);
  if (event.type === 'presence') markOnline(queries, event.membershipId, event.online);
  if (event.type === 'push') showDesktopPush(event.push);
  if (event.type === 'message' || event.type === 'notification') refreshDesktopBadge();
  refresh(staleKeys(event));
}

/** The beginnings of the query keys whose data an event makes stale. */
export function staleKeys(event: LiveEvent): QueryKey[] {
  switch (event.type) {
    case 'message':
      return [
        // Chat itself reads the message that the event names.
        ...(event.parentId ? [['varno', 'chat', 'thread', event.parentId]] : []),
        ['varno', 'chat', 'thread', event.messageId],
        ['varno', 'chat', 'pins', event.conversationId],
        ['varno', 'chat', 'sidebar'],
        ['varno', 'my-work'],
      ];
    case 'ticket':
      return [
        ...[event.ticketId, ...(event.more ?? [])].map((id) => ['varno', 'ticket', id]),
        ['varno', 'tickets'],
        ['varno', 'counts'],
        ['varno', 'my-work'],
      ];
    case 'conversation':
      return [
        ['varno', 'chat', 'sidebar'],
        ['varno', 'chat', 'conversation', event.conversationId],
        ['varno', 'chat', 'channels'],
      ];
    case 'call':
      return [
        ['varno', 'calls'],
        ['varno', 'chat', 'messages', event.conversationId],
      ];
    case 'notification':
      return [
        ['varno', 'my-work'],
        ['varno', 'chat', 'sidebar'],
      ];
    case 'sidebar':
      return [['varno', 'chat', 'sidebar']];
    case 'settings':
      return [
        ['varno', 'settings'],
        ['varno', 'mailboxes'],
        ['varno', 'categories'],
        ['varno', 'rules'],
        ['varno', 'saved-replies'],
      ];
    case 'pictures':
      return [['varno', 'pictures']];
    case 'scheduled':
      return [['varno', 'chat', 'scheduled']];
    case 'scheduled_email':
      return [['varno', 'emails', 'scheduled']];
    case 'support_visit':
      return [['varno', 'support']];
    case 'codes':
      return [['varno', 'codes']];
    case 'typing':
    case 'presence':
    case 'push':
    case 'popup':
    case 'file':
    case 'sign_in_approval':
    // Newer servers may tell of more.
    default:
      return [];
  }
}
