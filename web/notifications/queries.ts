/*
 * Holds the server calls behind notification settings, popup answers, push registration and
 * mention rules. Shared reads are query options whose keys start with 'varno', and writes are
 * plain functions that reject when the request does. Removing a device, asking for phone push and
 * forgetting a rule also invalidate the queries they affect; the other writes leave the cache
 * alone.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { MentionRule, SentMessage } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { NotificationSettings, PushDevice } from '#shared/records/notifications.ts';
import type { PopupCard } from '#shared/records/popups.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { readMentionAccessAgain } from '#web/chat/public/queries.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { readPushKey } from '#web/foundation/live/queries.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const notificationSettingsQuery = queryOptions({
  queryKey: ['varno', 'notification-settings'],
  // The person may choose on another device.
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<NotificationSettings>('GET', '/notifications/settings'),
});

/**
 * Takes only the fields that change; the answer is typed as the complete settings.
 */
export const putSettings = (change: Partial<NotificationSettings>) =>
  apiRequest<NotificationSettings>('PUT', '/notifications/settings', change);

export const readCard = (notificationId: string) =>
  apiRequest<PopupCard>('GET', `/notifications/${notificationId}/popup`);

/** Refused when somebody has the ticket already. */
export const takeTicket = (ticketId: string, assigneeMembershipId: string) =>
  apiRequest('PATCH', `/tickets/${ticketId}`, { assigneeMembershipId, ifUnassigned: true });

export const answerTicket = (ticketId: string, answer: { text: string } & Attempt) =>
  apiRequest('POST', `/tickets/${ticketId}/messages`, { kind: 'reply', ...answer });

/**
 * The empty mentions list comes after the spread, so it holds whatever the message carries.
 */
export const answerMessage = (
  conversationId: string,
  message: { text: string; parentId?: string } & Attempt,
) =>
  apiRequest<SentMessage>('POST', `/chat/conversations/${conversationId}/messages`, {
    ...message,
    mentions: [],
  });

/** For the pop-up window's page, which knows nobody. */
export const readMembershipId = async (): Promise<string | null> => {
  const { membership } = await apiRequest<Me>('GET', '/me');
  // Null when the answer has no membership, so callers must check before using it as an assignee.
  return membership?.id ?? null;
};

/**
 * An infinite staleTime means the key does not grow stale by age; it is read again only after an
 * invalidation or once it has left the cache.
 */
const webPushQuery = queryOptions({
  queryKey: ['varno', 'push', 'web'],
  meta: { staleOn: {} },
  queryFn: readPushKey,
  staleTime: Number.POSITIVE_INFINITY,
});
export const useWebPushSetup = () => useQuery(webPushQuery);

export const putSubscription = (subscription: PushSubscriptionJSON, label: string) =>
  apiRequest('PUT', '/push/web', { subscription, label });

export const removeSubscription = (endpoint: string) => apiRequest('POST', '/push/web/remove', { endpoint });

const pushDevicesQuery = queryOptions({
  queryKey: ['varno', 'push', 'devices'],
  meta: { staleOn: {} },
  queryFn: () => readList<PushDevice>('/push/devices'),
});
export const usePushDevices = () => useQuery(pushDevicesQuery);
export const refreshPushDevices = () => appQueryCache.invalidateQueries(pushDevicesQuery);

export async function removePushDevice(id: string): Promise<void> {
  // A failed delete throws here, so the list is refreshed only after a real removal.
  await apiRequest('DELETE', `/push/devices/${id}`);
  await refreshPushDevices();
}

const phonePushQuery = queryOptions({
  queryKey: ['varno', 'push', 'phone'],
  meta: { staleOn: {} },
  // No host, or one without pushPermission, counts as 'prompt'. The fallback also matters because
  // a query function may not resolve to undefined.
  queryFn: async () => (await nativeHost?.pushPermission?.()) ?? 'prompt',
  retry: false,
});
export const usePhonePush = () => useQuery(phonePushQuery);

/** Asks the person, and registers the phone. */
export async function askForPhonePush(): Promise<void> {
  // Skipped where the host cannot ask; the queries below are refreshed all the same.
  await nativeHost?.askForPush?.();
  // Matches by prefix, so it reaches the web key, the device list and the phone permission
  // together.
  await appQueryCache.invalidateQueries({ queryKey: ['varno', 'push'] });
}

/** Open pages hear of it by its live event. */
export const putNotifyLevel = (conversationId: string, notify: NotifyLevel) =>
  apiRequest('PUT', `/chat/conversations/${conversationId}/notify`, { notify });

const mentionRulesQuery = queryOptions({
  queryKey: ['varno', 'mention-rules'],
  meta: { staleOn: {} },
  queryFn: () => readList<MentionRule>('/me/mention-rules'),
});
/** Guests tag nobody under tickets. */
export const useMentionRules = () => useQuery({ ...mentionRulesQuery, enabled: !useIsGuest() });

export async function forgetMentionRule({ mailbox, person }: MentionRule): Promise<void> {
  await apiRequest('DELETE', `/me/mention-rules/${mailbox.id}/${person.membershipId}`);
  // Runs after the delete, both at once, and is awaited so that callers continue with refreshed
  // data.
  await Promise.all([appQueryCache.invalidateQueries(mentionRulesQuery), readMentionAccessAgain()]);
}
