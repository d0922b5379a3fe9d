/*
 * Reads and changes integration apps and API keys. Two list queries reach the pages through hooks;
 * the other functions are plain requests that leave the query cache alone and let failures reach
 * the caller. What makes a list stale is declared in the meta of its query.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  ApiKey,
  AppCommand,
  IntegrationApp,
  NewApiKeyAnswer,
  NewAppAnswer,
} from '#shared/records/apps.ts';
import type { ApiKeyAccess, WebhookEvent } from '#shared/vocabulary/apps.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';

/**
 * Deliveries count here beside settings because each app carries its latest deliveries, which
 * change without anybody editing the app.
 */
const appsQuery = queryOptions({
  queryKey: ['varno', 'apps'],
  meta: { staleOn: { settings: true, deliveries: true } },
  queryFn: () => readList<IntegrationApp>('/apps'),
});

/** For Owners and Administrators. */
export const useApps = () => useQuery(appsQuery);

export const addApp = (app: { name: string; description: string | null } & Attempt) =>
  apiRequest<NewAppAnswer>('POST', '/apps', app);

export const removeApp = (id: string) => apiRequest('DELETE', `/apps/${id}`);

export const makeSigningSecret = (id: string) =>
  apiRequest<{ signingSecret: string }>('POST', `/apps/${id}/secret`);

/**
 * Null stands for an emptied address, while a missing field is not part of the change.
 */
type AppEventsChange = {
  eventsUrl?: string | null;
  events?: readonly WebhookEvent[];
  eventChannels?: readonly string[];
};

export const changeAppEvents = (id: string, change: AppEventsChange) =>
  apiRequest('PATCH', `/apps/${id}`, change);

/** Answers the new webhook's address, which nobody is told again. */
export async function makeWebhook(
  id: string,
  webhook: { conversationId: string } & Attempt,
): Promise<string> {
  // The answer is the whole app, not the new webhook, so the address is taken from the first
  // webhook that has one. This relies on older webhooks coming without theirs. If none has one the
  // result is empty, and IncomingWebhooks then shows no address box.
  const { webhooks } = await apiRequest<IntegrationApp>('POST', `/apps/${id}/webhooks`, webhook);
  return webhooks.find(({ url }) => url)?.url ?? '';
}

export const endWebhook = (id: string, webhookId: string) =>
  apiRequest('DELETE', `/apps/${id}/webhooks/${webhookId}`);

export const addCommand = (id: string, command: Omit<AppCommand, 'id'> & Attempt) =>
  apiRequest('POST', `/apps/${id}/commands`, command);

export const removeCommand = (id: string, commandId: string) =>
  apiRequest('DELETE', `/apps/${id}/commands/${commandId}`);

const apiKeysQuery = queryOptions({
  queryKey: ['varno', 'api-keys'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => readList<ApiKey>('/api-keys'),
});

export const useApiKeys = () => useQuery(apiKeysQuery);

export const makeApiKey = (key: { name: string; access: ApiKeyAccess } & Attempt) =>
  apiRequest<NewApiKeyAnswer>('POST', '/api-keys', key);

export const revokeApiKey = (id: string) => apiRequest('DELETE', `/api-keys/${id}`);
