/** Makes and ends the link to the team's CRM. Much of what pages show depends on it, so all of that is read again. */
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const refreshAll = () => void appQueryCache.invalidateQueries({ queryKey: ['varno'] });

export async function linkCrm(link: { crmUrl: string; key: string }): Promise<void> {
  await apiRequest('PUT', '/crm-link', link);
  refreshAll();
}

export async function unlinkCrm(): Promise<void> {
  await apiRequest('DELETE', '/crm-link');
  refreshAll();
}
