import { keepPreviousData, queryOptions, useQuery } from '@tanstack/react-query';
import type { BoardLink, BoardList, BoardShareState, OpenedBoard } from '#shared/records/boards.ts';
import type { NewBoardRequest, ShareSettings } from '#shared/rules/boards.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import type { VisitorMode } from '#shared/vocabulary/boards.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { boardRequest } from './board-client.ts';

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

/** The call's stage is drawn anew now and then, and the board in it stays as it is. */
const boardInCallQuery = (id: string) => ({ ...boardOpenQuery(id), gcTime: 5 * 60_000, retry: 1 });
export const useBoardInCall = (id: string, enabled: boolean) =>
  useQuery({ ...boardInCallQuery(id), enabled: enabled && id !== '' });
export const openBoardForCall = (id: string): Promise<OpenedBoard> =>
  appQueryCache.fetchQuery(boardInCallQuery(id));

const boardsQuery = queryOptions({
  queryKey: ['varno', 'lumra', 'boards'],
  queryFn: () => apiRequest<BoardList>('GET', '/boards'),
  // People come and go, and nobody tells of that.
  refetchInterval: 30_000,
  meta: { staleOn: {} },
});
export const useBoards = (enabled: boolean) => useQuery({ ...boardsQuery, enabled });

const readBoardsAgain = () => appQueryCache.invalidateQueries({ queryKey: boardsQuery.queryKey });

export async function makeBoard(request: NewBoardRequest): Promise<{ id: string }> {
  const made = await apiRequest<{ id: string }>('POST', '/boards', request);
  void readBoardsAgain();
  return made;
}

export async function deleteBoard(boardId: string): Promise<void> {
  await apiRequest('DELETE', `/boards/${boardId}`);
  void readBoardsAgain();
}

/** A board that the assistant laid out becomes the team's, and is shared in a chat where one is given. */
export async function approveBoard(boardId: string, conversationId: string | null): Promise<void> {
  await apiRequest('POST', `/boards/${boardId}/approve`, { conversationId });
  void readBoardsAgain();
}

/** `toGuests`: the person was asked whether guests may see the numbers that are for members. */
export async function finishBoard(
  boardId: string,
  choice: { sendPdf: boolean; toGuests: boolean },
): Promise<void> {
  await apiRequest('POST', `/boards/${boardId}/finish`, choice);
  void readBoardsAgain();
}

/** With a conversation where the one that was chosen is gone. */
export async function sendBoardPdf(
  boardId: string,
  choice: { conversationId?: string; toGuests: boolean },
): Promise<void> {
  await apiRequest('POST', `/boards/${boardId}/send-pdf`, choice);
  void readBoardsAgain();
}

/** The screen that shows the code gets the board. */
export async function showOnTv(boardId: string, pairCode: string): Promise<void> {
  const { key } = await apiRequest<OpenedBoard>('POST', `/boards/${boardId}/open`);
  await boardRequest(key, '/tv', { body: { pairCode } });
}

const changeSharing = (boardId: string, change: ShareSettings) =>
  apiRequest<BoardShareState>('POST', `/boards/${boardId}/share`, change);

/** How people come to the board without an account. Asked anew when the host lets them do something else. */
const sharingQuery = (boardId: string, visitorMode: VisitorMode) =>
  queryOptions({
    queryKey: ['varno', 'lumra', 'sharing', boardId, visitorMode],
    queryFn: () => changeSharing(boardId, {}),
    gcTime: 0,
    refetchOnWindowFocus: false,
    placeholderData: keepPreviousData,
    meta: { staleOn: {} },
  });
export const useSharing = (boardId: string, visitorMode: VisitorMode) =>
  useQuery(sharingQuery(boardId, visitorMode));

export async function shareBoard(
  boardId: string,
  visitorMode: VisitorMode,
  change: ShareSettings,
): Promise<void> {
  const state = await changeSharing(boardId, change);
  appQueryCache.setQueryData(sharingQuery(boardId, visitorMode).queryKey, state);
}

export const shareInChat = (boardId: string, sharing: { conversationId: string } & Attempt) =>
  apiRequest('POST', `/boards/${boardId}/share-to`, sharing);

const boardLinksQuery = (boardId: string) =>
  queryOptions({
    queryKey: ['varno', 'lumra', 'links', boardId],
    queryFn: async () => {
      const path = `/boards/${encodeURIComponent(boardId)}/links`;
      return (await apiRequest<{ links: BoardLink[] }>('GET', path)).links;
    },
    staleTime: 15_000,
    meta: { staleOn: { ticket: true, tasks: true } },
  });
/** The tickets and tasks that notes of the board stand for. */
export const useBoardLinks = (boardId: string, enabled: boolean) =>
  useQuery({ ...boardLinksQuery(boardId), enabled });

export async function tickLink(boardId: string, itemId: string, done: boolean): Promise<void> {
  const path = `/boards/${encodeURIComponent(boardId)}/links/${encodeURIComponent(itemId)}`;
  const answer = await apiRequest<{ done: boolean }>('POST', path, { done });
  appQueryCache.setQueryData(boardLinksQuery(boardId).queryKey, (links) =>
    links?.map((link) => (link.itemId === itemId ? { ...link, ...answer } : link)),
  );
}
