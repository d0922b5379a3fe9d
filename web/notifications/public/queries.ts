import type { MarkRead } from '#shared/rules/notifications.ts';
import { apiRequest } from '#web/foundation/api.ts';

export const markNewsRead = (which: MarkRead) => apiRequest('POST', '/notifications/read', which);
