import { queryOptions, useQuery } from '@tanstack/react-query';
import type { KnowledgeRow, SavedChatFlow } from '#shared/records/live-chat-assistant.ts';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { saveUnlessNewer } from '../queries.ts';
import { withTheirs } from './refill.ts';

// Whoever has an editor open goes on with what they have, whatever a colleague saves: no event reads it again.
const flowQuery = queryOptions({
  queryKey: ['varno', 'live-chat', 'tree'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<SavedChatFlow>('GET', '/live-chat/tree'),
});
const readKnowledge = () => apiRequest<{ items: KnowledgeRow[] }>('GET', '/live-chat/knowledge');
const knowledgeQuery = queryOptions({
  queryKey: ['varno', 'live-chat', 'knowledge'],
  meta: { staleOn: {} },
  queryFn: readKnowledge,
});

export const useSavedFlow = () => useQuery(flowQuery);
export const useSavedKnowledge = () => useQuery(knowledgeQuery);

/** `basedOn`: the version from which editing began. */
export const saveFlow = (tree: LiveChatFlow, basedOn: number): Promise<SavedChatFlow> =>
  saveUnlessNewer(flowQuery, () => apiRequest('PUT', '/live-chat/tree', { ...tree, basedOn }));

/** `before`: the rows when editing began. What colleagues have saved since then stays. */
export async function saveKnowledge(
  edited: readonly KnowledgeRow[],
  before: readonly KnowledgeRow[],
): Promise<KnowledgeRow[]> {
  const { items: theirs } = await readKnowledge();
  const items = withTheirs(edited, { before, theirs });
  const answer = await apiRequest<{ items: KnowledgeRow[] }>('PUT', '/live-chat/knowledge', { items });
  await showAnswer(knowledgeQuery, answer);
  return answer.items;
}
