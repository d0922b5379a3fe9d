/*
 * Requests to the server for presence, typing, activity, the badge and web push, all sent through
 * apiRequest. Presence is a cached query that components share; the others are plain calls whose
 * answer goes to the caller alone.
 */
import { queryOptions } from '@tanstack/react-query';
import type { WebPushSetup } from '#shared/records/notifications.ts';
import { apiRequest } from '../api.ts';

/** GET /chat/presence: who has the app open, by membership id. */
export type Presence = { online: string[] };

/**
 * Between reads markOnline writes presence events into this entry. The read once a minute replaces
 * the whole list.
 */
export const presenceQuery = queryOptions({
  queryKey: ['varno', 'chat', 'presence'],
  // The page keeps it by itself.
  meta: { staleOn: {} },
  queryFn: () => apiRequest<Presence>('GET', '/chat/presence'),
  refetchInterval: 60_000,
});

export const postTyping = (conversationId: string, parentId?: string) =>
  apiRequest('POST', `/chat/conversations/${conversationId}/typing`, { parentId });

export const postActive = () => apiRequest('POST', '/push/active');

export const readBadge = () => apiRequest<{ badge: number }>('GET', '/push/badge');

export const readPushKey = () => apiRequest<WebPushSetup>('GET', '/push/web');

export const renewSubscription = (subscription: PushSubscriptionJSON, label: string) =>
  apiRequest<{ renewed: boolean }>('PUT', '/push/web', { subscription, label, renew: true });
