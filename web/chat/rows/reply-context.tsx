/** What a list of messages, its rows and its composer share: which message is being answered, and the way to another. */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { ChatMessage, MessageQuote } from '#shared/records/chat.ts';
import { usePictureVersions } from '#web/foundation/people.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { RowConversation } from './row-conversation.ts';
import { scrollToMessage, scrollToRow, THREAD_ROOT_ELEMENT } from './scroll-to-message.ts';
import { useSteady } from './steady.ts';

type ReplyActions = {
  set: (message: ChatMessage) => void;
  clear: () => void;
  /** The messages as they are now: the one that is being answered may be among them. */
  renew: (messages: readonly ChatMessage[]) => void;
  /** Brings a quoted message into view. */
  jump: (quote: MessageQuote) => void;
};
/** `target`: the message that the composer answers. */
type ReplyContext = ReplyActions & { target: ChatMessage | null };

const Target = createContext<ChatMessage | null>(null);
const Actions = createContext<ReplyActions | null>(null);
const Pictures = createContext<ReadonlyMap<string, string>>(new Map());

/** Null outside of a conversation. */
export function useReplyContext(): ReplyContext | null {
  const target = useContext(Target);
  const actions = useContext(Actions);
  return useMemo(() => actions && { ...actions, target }, [actions, target]);
}

/** For rows, which need not be drawn anew with every target. */
export const useReplyActions = (): ReplyActions | null => useContext(Actions);

/** For those who show messages: somebody may delete the words that stand above the composer. */
export function useRenewedTarget(messages: readonly ChatMessage[]): void {
  const reply = useReplyActions();
  useEffect(() => reply?.renew(messages), [reply, messages]);
}

/** The versions of people's pictures. Hundreds of rows would otherwise each follow them by themselves. */
export const useRowPictures = (): ReadonlyMap<string, string> => useContext(Pictures);

/**
 * `onJump` loads the messages around one that is not on the page. Without it, the person is told to scroll. `rootId`: the
 * first message, where this is a thread.
 */
export function MessageJumpProvider({
  onJump,
  rootId,
  children,
}: {
  onJump?: (id: string, seq: number) => void;
  rootId?: string;
  children: ReactNode;
}) {
  const toast = useToast();
  const pictures = usePictureVersions();
  const loadAround = useSteady(onJump);
  const [target, setTarget] = useState<ChatMessage | null>(null);
  const actions = useMemo(
    (): ReplyActions => ({
      set: setTarget,
      clear: () => setTarget(null),
      renew: (messages) => setTarget((old) => old && (messages.find(({ id }) => id === old.id) ?? old)),
      jump: ({ id, seq, kind }) => {
        if (kind === 'deleted') return;
        if (id === rootId ? scrollToRow(THREAD_ROOT_ELEMENT) : scrollToMessage(id)) return;
        if (loadAround) loadAround(id, seq);
        else toast(translate('That message is further back. Scroll up to find it.'));
      },
    }),
    [loadAround, rootId, toast],
  );
  return (
    <Actions value={actions}>
      <Target value={target}>
        <Pictures value={pictures}>{children}</Pictures>
      </Target>
    </Actions>
  );
}

/** Whether somebody can answer the message here. */
export const canReplyTo = (
  { deleted, kind }: ChatMessage,
  { can, archived }: Pick<RowConversation, 'can' | 'archived'>,
): boolean => !deleted && kind !== 'system' && can.post && !archived;

export function quotedText({ kind, snippet }: MessageQuote): string {
  if (kind === 'deleted') return translate('Original message deleted');
  if (kind === 'voice') return translate('Voice note');
  return snippet || translate('Message');
}
