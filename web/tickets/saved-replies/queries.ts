import type { SavedReply } from '#shared/records/tickets.ts';
import type { SavedReplyText } from '#shared/rules/saved-replies.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { myRepliesQuery, savedRepliesQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

/** The team's, or those that only their writer sees. */
export type ReplyKind = 'team' | 'own';

const PATHS = { team: '/saved-replies', own: '/my-replies' } as const;
export const QUERIES = { team: savedRepliesQuery, own: myRepliesQuery } as const;

/** The server tells the team of a change to its replies, and nobody of a person's own. */
const readAgain = (kind: ReplyKind) => appQueryCache.invalidateQueries(QUERIES[kind]);

export async function addReply(kind: ReplyKind, reply: SavedReplyText & Attempt): Promise<void> {
  await apiRequest<SavedReply>('POST', PATHS[kind], reply);
  await readAgain(kind);
}

export async function changeReply(kind: ReplyKind, text: SavedReplyText, id: string): Promise<void> {
  await apiRequest('PUT', `${PATHS[kind]}/${id}`, text);
  await readAgain(kind);
}

export async function deleteReply(kind: ReplyKind, id: string): Promise<void> {
  await apiRequest('DELETE', `${PATHS[kind]}/${id}`);
  await readAgain(kind);
}
