import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation } from 'react-router';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import type { JumpTarget } from '../data/jump-target.ts';
import { messagesQuery, readMessage } from '../data/queries.ts';
import type { Stretch } from '../data/stretch.ts';

/** The message that a link names: `#msg-…`. */
const messageInHash = (hash: string): string | null => /^#msg-(.+)$/.exec(hash)?.[1] ?? null;

/**
 * Where in a conversation its list of messages stands. Jumps go to messages however far back, and begin with the one that
 * the address names; every new link is followed, also into the open conversation.
 */
export function useJump(conversationId: string, openThread: (rootId: string, replyId: string) => void) {
  const { hash, key } = useLocation();
  const linked = messageInHash(hash);
  const [target, setTarget] = useState<JumpTarget | null>(linked ? { id: linked } : null);
  /** The `seq` that the loaded messages are around; without it they are the newest. */
  const [around, setAround] = useState<number>();
  const [shown, setShown] = useState<string | null>(null);
  const [hasArrived, setArrived] = useState(linked === null);
  // Whoever changes the address by hand makes no entry with a key of its own.
  const link = key + hash;
  const [followed, setFollowed] = useState(link);
  if (followed !== link) {
    setFollowed(link);
    if (linked) setTarget({ id: linked });
  }

  const isLoaded = (place: number | undefined, id: string) =>
    appQueryCache
      .getQueryData<Stretch>(messagesQuery(conversationId, place).queryKey)
      ?.messages.some((message) => message.id === id) ?? false;

  /** Looks where the person is, then among the newest messages, and then asks the server. */
  const find = useEffectEvent(async ({ id, seq, parentId }: JumpTarget, isWanted: () => boolean) => {
    const show = (place: number | undefined) => {
      setAround(place);
      setShown(id);
    };
    if (isLoaded(around, id)) return show(around);
    await appQueryCache.ensureQueryData(messagesQuery(conversationId));
    if (!isWanted()) return undefined;
    if (isLoaded(undefined, id)) return show(undefined);
    const message = seq === undefined || parentId ? await readMessage(id) : { seq, parentId: null };
    if (!isWanted()) return undefined;
    if (message.parentId) return openThread(message.parentId, id);
    await appQueryCache.ensureQueryData(messagesQuery(conversationId, message.seq));
    return isWanted() && isLoaded(message.seq, id) ? show(message.seq) : undefined;
  });
  const fail = useEffectEvent(useFailureToast());
  useEffect(() => {
    if (!target) return undefined;
    let isWanted = true;
    find(target, () => isWanted)
      .catch((error: unknown) => isWanted && fail(error))
      .finally(() => {
        if (!isWanted) return;
        setTarget(null);
        setArrived(true);
      });
    return () => {
      isWanted = false;
    };
  }, [target]);

  return {
    around,
    /** The message to scroll to. */
    shown,
    onShown: () => setShown(null),
    jump: setTarget,
    /** False until the first place is known: what is new must not count as read because it passed by. */
    hasArrived,
    toNewest: () => {
      setAround(undefined);
      setShown(null);
    },
  };
}
