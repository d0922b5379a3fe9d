import type { CrmHostMessageOf } from '#shared/rules/crm-host.ts';
import { notificationTarget } from '#shared/vocabulary/paths.ts';
import { markNewsRead, readNotifications } from '#web/notifications/public/queries.ts';

type Asked = CrmHostMessageOf<'crm:open-notification'>;

/** Where a notification leads that the CRM's page shows; whoever goes there has read it. */
export async function openHostNotification({ id, conversationId, ticketId }: Asked): Promise<string | null> {
  const item = (await readNotifications().catch(() => [])).find((one) => one.id === id);
  if (item && !item.read) markNewsRead({ ids: [id] }).catch(() => {});
  const target = item && notificationTarget(item);
  if (target) return target;
  if (ticketId) return `/app/tickets/${ticketId}`;
  return conversationId && `/app/chat/${conversationId}`;
}
