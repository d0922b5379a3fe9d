/*
 * Gathers chat requests for use from one place, and adds the list of channels that `useChannels`
 * reads.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Conversation } from '#shared/records/chat.ts';
import { readList } from '#web/foundation/api.ts';
import { byTitle } from '#web/foundation/name-order.ts';

export { openDirect } from '../channels/queries.ts';
export { readMentionAccessAgain } from '../composer/queries.ts';
export { postMessage } from '../data/queries.ts';
export { refreshMessage } from '../data/refresh-message.ts';

const channelsQuery = queryOptions({
  queryKey: ['varno', 'chat', 'channels'],
  meta: { staleOn: { conversation: true } },
  // Sorted before it enters the cache, so whoever uses the query gets the same order without
  // sorting again.
  queryFn: async () => byTitle(await readList<Conversation>('/chat/channels')),
});
/** Those that the person can find, joined or not. */
export const useChannels = () => useQuery(channelsQuery);
