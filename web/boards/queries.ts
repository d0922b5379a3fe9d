import { queryOptions, useQuery } from '@tanstack/react-query';
import type { OpenedBoard } from '#shared/records/boards.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** Once for each time that a board is opened: another key would build its screen anew. */
const boardOpenQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'lumra', 'open', id],
    queryFn: () => apiRequest<OpenedBoard>('POST', `/boards/${id}/open`),
    retry: false,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    refetchOnWindowFocus: false,
    enabled: id !== '',
    meta: { staleOn: {} },
  });
export const useBoardOpen = (id: string) => useQuery(boardOpenQuery(id));

export const deleteBoard = (boardId: string): Promise<void> => apiRequest('DELETE', `/boards/${boardId}`);

/** A board that the assistant laid out becomes the team's, and is shared in a chat where one is given. */
export const approveBoard = (boardId: string, conversationId: string | null): Promise<void> =>
  apiRequest('POST', `/boards/${boardId}/approve`, { conversationId });
