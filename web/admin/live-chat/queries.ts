import { queryOptions, useQuery } from '@tanstack/react-query';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import type { LiveChatUpdate } from '#shared/rules/live-chat.ts';
import { apiRequest, sendBytes } from '#web/foundation/api.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

export const liveChatQuery = queryOptions({
  queryKey: ['varno', 'live-chat'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<LiveChatSettings>('GET', '/live-chat'),
});
export const useLiveChat = () => useQuery(liveChatQuery);

export async function saveLiveChat(change: LiveChatUpdate): Promise<LiveChatSettings> {
  const answer = await apiRequest<LiveChatSettings>('PUT', '/live-chat', change);
  await showAnswer(liveChatQuery, answer);
  return answer;
}

export async function uploadLiveChatLogo(file: File): Promise<void> {
  const type = { 'Content-Type': file.type || 'application/octet-stream' };
  const answer = await sendBytes<LiveChatSettings>('PUT', '/live-chat/logo', file, type);
  await showAnswer(liveChatQuery, answer);
}

export async function removeLiveChatLogo(): Promise<void> {
  await apiRequest('DELETE', '/live-chat/logo');
  appQueryCache.setQueryData(liveChatQuery.queryKey, (known) => known && { ...known, logoPath: null });
}
