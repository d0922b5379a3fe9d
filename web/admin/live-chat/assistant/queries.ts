import { queryOptions, useQuery } from '@tanstack/react-query';
import type { KnowledgeRow, SavedChatFlow } from '#shared/records/live-chat-assistant.ts';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { saveUnlessNewer } from '../queries.ts';
import { type Edits, withEdits } from './edits.ts';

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

/** What colleagues have saved since editing began stays. */
export async function saveKnowledge(edits: Edits<KnowledgeRow>): Promise<void> {
  const items = withEdits((await readKnowledge()).items, edits);
  const answer = await apiRequest<{ items: KnowledgeRow[] }>('PUT', '/live-chat/knowledge', { items });
  await showAnswer(knowledgeQuery, answer);
}
