/*
 * Wraps two notification endpoints: one posts which news to mark as read, the other reads the
 * list.
 */
import type { NotificationItem } from '#shared/records/notifications.ts';
import type { MarkRead } from '#shared/rules/notifications.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';

export const markNewsRead = (which: MarkRead) => apiRequest('POST', '/notifications/read', which);

export const readNotifications = () => readList<NotificationItem>('/notifications');
