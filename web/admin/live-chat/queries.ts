import { type QueryKey, queryOptions, useQuery } from '@tanstack/react-query';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import type { LiveChatUpdate } from '#shared/rules/live-chat.ts';
import { ApiError, apiRequest, sendBytes } from '#web/foundation/api.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

const liveChatQuery = queryOptions({
  queryKey: ['varno', 'live-chat'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<LiveChatSettings>('GET', '/live-chat'),
});
export const useLiveChat = () => useQuery(liveChatQuery);

/** The server keeps what was saved since somebody began, and refuses to put theirs in its place unasked. */
export const isNewerSaved = (error: unknown): boolean =>
  error instanceof ApiError && error.code === 'newer_saved';

/** The query shows the answer, or what is newer: so whoever was refused can take that, or replace it knowingly. */
export async function saveUnlessNewer<Answer extends object>(
  query: { queryKey: QueryKey },
  save: () => Promise<Answer>,
): Promise<Answer> {
  try {
    const answer = await save();
    await showAnswer(query, answer);
    return answer;
  } catch (error) {
    if (isNewerSaved(error)) await appQueryCache.refetchQueries({ queryKey: query.queryKey, exact: true });
    throw error;
  }
}

export const saveLiveChat = (change: LiveChatUpdate): Promise<LiveChatSettings> =>
  saveUnlessNewer(liveChatQuery, () => apiRequest('PUT', '/live-chat', change));

export async function uploadLiveChatLogo(file: File): Promise<void> {
  const type = { 'Content-Type': file.type || 'application/octet-stream' };
  const answer = await sendBytes<LiveChatSettings>('PUT', '/live-chat/logo', file, type);
  await showAnswer(liveChatQuery, answer);
}

export async function removeLiveChatLogo(): Promise<void> {
  await apiRequest('DELETE', '/live-chat/logo');
  appQueryCache.setQueryData(liveChatQuery.queryKey, (known) => known && { ...known, logoPath: null });
}
