/*
 * Shows one message with its replies in a side panel and lets the reader answer there. ThreadPanel
 * loads the thread and renders Thread once there is data, inside the providers for the composer
 * target and for jumps. Thread makes one sender and gives it to both the list and the composer, so
 * that the two work on the same outgoing messages. The tools above the replies switch following on
 * or off and then load the thread again.
 */
import { useQuery } from '@tanstack/react-query';
import { Bell, BellOff } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import type { ChatThread, Conversation } from '#shared/records/chat.ts';
import { ComposerTargetProvider } from '#web/files/public/sending/composer-target.tsx';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { ChatComposer } from '../../composer/chat-composer.tsx';
import { lastAnswerableMessage } from '../../composer/quick-answers.ts';
import { followThread, threadQuery } from '../../data/queries.ts';
import { useMessageSender } from '../../data/use-message-sender.ts';
import { MessageList } from '../../list/message-list.tsx';
import { ThreadAudience } from '../../public/audience.tsx';
import { useTranslatedMessages } from '../../rows/in-other-languages.ts';
import { MessageRow } from '../../rows/message-row.tsx';
import { MessageJumpProvider, useRenewedTarget } from '../../rows/reply-context.tsx';
import { THREAD_ROOT_ELEMENT } from '../../rows/scroll-to-message.ts';
import { ChatSidePanel } from '../../side-panel.tsx';
import { ChannelJoinBar, mayJoin, TakenOutBar } from '../bars.tsx';
import style from '../conversation.module.css';

type ThreadPanelProps = {
  /** In which it stands. */
  around: Conversation;
  /** The person was taken out of it meanwhile. */
  isOut: boolean;
  rootId: string;
  /** A reply to bring into view. */
  replyId: string | undefined;
  onClose: () => void;
};

/** One message and what was answered to it. */
export function ThreadPanel({ around, isOut, rootId, replyId, onClose }: ThreadPanelProps) {
  // Data comes before the error in the choice below, so a thread that has been loaded stays open
  // when a later reload fails.
  const { data: thread, error } = useQuery(threadQuery(rootId));
  return (
    <ChatSidePanel
      label={translate('Thread')}
      closeLabel={translate('Close thread')}
      title={translate('Thread')}
      sub={<bdi>{conversationTitle(around)}</bdi>}
      onClose={onClose}
    >
      {thread ? (
        <ComposerTargetProvider>
          <MessageJumpProvider rootId={rootId}>
            <Thread {...{ thread, around, isOut, replyId }} />
          </MessageJumpProvider>
        </ComposerTargetProvider>
      ) : (
        <div className={style.waiting}>{error ? <ErrorNotice error={error} /> : <SkeletonRows />}</div>
      )}
    </ChatSidePanel>
  );
}

type ThreadProps = { thread: ChatThread } & Pick<ThreadPanelProps, 'around' | 'isOut' | 'replyId'>;

function Thread({ thread, around, isOut, replyId }: ThreadProps) {
  // Two conversations are at hand here: the one that came with the thread serves the rows and the
  // composer, while around, the one the panel stands beside, serves the sender and the bars for
  // joining or having been taken out.
  const { conversation, root, replies } = thread;
  const sender = useMessageSender(around.id, root.id);
  // The root is not among the replies given to the list, so the two hooks below get it in a list
  // of its own. The memo keeps that array the same until the root changes; a new array in each
  // render would look like a change to anything that compares it.
  const onlyRoot = useMemo(() => [root], [root]);
  useRenewedTarget(onlyRoot);
  useTranslatedMessages(onlyRoot);
  // The reply to bring into view is kept as state because it is used up: onShown clears it, so
  // that later renders do not ask for the scroll again. The effect sets it anew when the address
  // names another reply. Going from reply b to reply c shows c, while a render that still has b
  // changes nothing.
  const [show, setShow] = useState(replyId);
  useEffect(() => setShow(replyId), [replyId]);
  // The root is drawn in two places, above the replies and in the expanded composer. Each gets its
  // own element id, since an id may occur once in a page.
  const rootRow = (elementId: string) => (
    <ol>
      <MessageRow message={root} conversation={conversation} elementId={elementId} />
    </ol>
  );
  return (
    <>
      <MessageList
        conversation={conversation}
        messages={replies}
        sender={sender}
        inThread
        above={
          <>
            {rootRow(THREAD_ROOT_ELEMENT)}
            <ThreadTools thread={thread} />
          </>
        }
        show={show ?? null}
        onShown={() => setShow(undefined)}
      />
      {isOut ? (
        <TakenOutBar conversation={around} parentId={root.id} />
      ) : mayJoin(around) ? (
        <ChannelJoinBar conversation={around} />
      ) : (
        <ChatComposer
          conversation={conversation}
          sender={sender}
          placeholder={translate('Reply in the thread…')}
          audience={<ThreadAudience conversation={conversation} />}
          autoFocus
          expandedHeader={rootRow('answered')}
          answering={lastAnswerableMessage([root, ...replies])}
        />
      )}
    </>
  );
}

function ThreadTools({ thread: { root, replies, following } }: { thread: ChatThread }) {
  // Uses the same query as ThreadPanel, for its refetch: the new answer lands in the shared cache
  // and brings the changed following back down through the props.
  const { refetch } = useQuery(threadQuery(root.id));
  // Sends the opposite of the present state, so with following true the request asks for false.
  // The button changes its words after the reload and not before, which means a failed request
  // leaves it as it was.
  const follow = useAction(
    () => followThread(root.id, !following),
    () => void refetch(),
  );
  return (
    <div className={style.tools}>
      <span>{repliesText(replies.length)}</span>
      <Button
        variant="ghost"
        size="sm"
        icon={following ? <BellOff /> : <Bell />}
        busy={follow.isPending}
        onClick={() => follow.mutate()}
      >
        {following ? translate('Stop following') : translate('Follow replies')}
      </Button>
    </div>
  );
}

/**
 * Zero and one have sentences of their own; from 2 on the number is filled in, as in "2 replies".
 */
function repliesText(n: number): string {
  if (n === 0) return translate('No replies yet');
  return n === 1 ? translate('1 reply') : translate('{n} replies', { n });
}
