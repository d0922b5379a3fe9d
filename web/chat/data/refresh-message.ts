import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { takeMessage } from './loaded-messages.ts';
import { pinsQuery, readMessage, threadQuery } from './queries.ts';

/** After the person changed a message: every place that shows it shows it as it is now. */
export function useRefreshMessage({ id, parentId, conversationId }: ChatMessage): () => void {
  const queries = useQueryClient();
  return useCallback(() => {
    readMessage(id).then(
      (message) => takeMessage(queries, message),
      // The next reading of the conversation brings it.
      () => {},
    );
    const { queryKey: thread } = threadQuery(parentId ?? id);
    const { queryKey: pins } = pinsQuery(conversationId);
    for (const queryKey of [thread, pins, ['varno', 'my-work']]) void queries.invalidateQueries({ queryKey });
  }, [queries, id, parentId, conversationId]);
}
