/** Keeps the loaded messages in step with the server: an event reads again only the messages that it is about. */
import type { ChatMessage } from '#shared/records/chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { appQueryCache, showsAlready } from '#web/foundation/query-cache.ts';
import { cardViews } from '../features.ts';
import { changeStretch, takeMessage } from './loaded-messages.ts';
import { messagesKey, readMessage } from './queries.ts';
import { type Stretch, shortened } from './stretch.ts';

/** Long enough for what one change tells in several events, too short to be noticed. */
const GATHER_MS = 15;
/** When more than this change at once, all that is loaded is read again. */
const MOST_AT_ONCE = 8;

/** The messages of each conversation that events were about, and for each the last of these. */
const heard = new Map<string, Map<string, LiveEvent>>();
let follows = false;

/** Whoever shows or loads messages calls this; the first call counts. */
export function followMessages(): void {
  if (follows) return;
  follows = true;
  onLiveEvent((event) => {
    for (const { conversationId, id } of messagesOf(event)) hear(conversationId, id, event);
  });
  // The past that somebody has gone back to is not kept once they leave.
  appQueryCache.getQueryCache().subscribe(({ type, query }) => {
    const isNewest = query.queryKey[2] === 'messages' && query.queryKey.length === 4;
    if (type !== 'observerRemoved' || !isNewest || query.getObserversCount() > 0) return;
    changeStretch(query.queryKey, shortened);
  });
}

type Named = Pick<ChatMessage, 'conversationId' | 'id'>;

/** Which messages an event is about. Only events of messages name them; the others are looked up in what is loaded. */
function messagesOf(event: LiveEvent): Named[] {
  if (event.type === 'message') {
    // A conversation shows how many replies a message has, and not the replies.
    if (event.onlyChanged && event.parentId) return [];
    return [{ conversationId: event.conversationId, id: event.parentId ?? event.messageId }];
  }
  if (hasArrived(event)) {
    const isIt = ({ id }: { id: string }) => id === event.fileId;
    return loadedMessages().filter(({ files, links }) => [...files, ...links].some(isIt));
  }
  const changes = cardViews.flatMap(([name, { isChangedBy }]) =>
    isChangedBy ? [{ name, isChangedBy }] : [],
  );
  return loadedMessages().filter((message) =>
    changes.some(({ name, isChangedBy }) => message[name] && isChangedBy(message[name] as never, event)),
  );
}

/** A file that came in pieces, or never will. */
const hasArrived = (event: LiveEvent): event is Extract<LiveEvent, { type: 'file' }> =>
  event.type === 'file' && (event.state === 'ready' || event.state === 'failed');

const loadedMessages = (): ChatMessage[] =>
  appQueryCache
    .getQueriesData<Stretch>({ queryKey: messagesKey() })
    .flatMap(([, stretch]) => stretch?.messages ?? []);

function hear(conversationId: string, id: string, event: LiveEvent): void {
  const waiting = heard.get(conversationId);
  if (waiting) {
    // What several changes touched is read again whoever made them.
    waiting.set(id, waiting.has(id) ? { ...event, change: undefined } : event);
    return;
  }
  const events = new Map([[id, event]]);
  heard.set(conversationId, events);
  setTimeout(() => {
    heard.delete(conversationId);
    void readAgain(conversationId, events);
  }, GATHER_MS);
}

async function readAgain(conversationId: string, events: ReadonlyMap<string, LiveEvent>): Promise<void> {
  const queryKey = messagesKey(conversationId);
  if (events.size > MOST_AT_ONCE) {
    void appQueryCache.invalidateQueries({ queryKey });
    return;
  }
  const loaded = appQueryCache.getQueryCache().findAll({ queryKey });
  const isNeeded = loaded.some((query) => query.isActive() || query.state.fetchStatus === 'fetching');
  // A conversation that nobody looks at is read again when somebody does.
  void appQueryCache.invalidateQueries({ queryKey, type: 'inactive', refetchType: 'none' });
  if (!isNeeded) return;
  const isNews = (event: LiveEvent) => loaded.some((query) => !showsAlready(query, event));
  const ids = [...events].filter(([, event]) => isNews(event)).map(([id]) => id);
  const messages = await Promise.allSettled(ids.map(readMessage));
  // What is being loaded for the first time may have left the server before the event.
  await Promise.allSettled(loaded.flatMap(({ state, promise }) => (state.data || !promise ? [] : promise)));
  for (const answer of messages) if (answer.status === 'fulfilled') takeMessage(answer.value);
  // What did not come is asked for with all the rest, and more than once.
  if (messages.some(({ status }) => status === 'rejected')) {
    void appQueryCache.invalidateQueries({ queryKey });
  }
}
