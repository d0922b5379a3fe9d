/** What stands in the composer's place where nothing can be written. */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useArchiveForEveryone } from '../channels/archive.tsx';
import { joinChannel } from '../channels/queries.ts';
import { LeftMessage } from '../composer/left-message.tsx';
import { ReplyingBar } from '../composer/replying-bar.tsx';
import { useReplyContext } from '../rows/reply-context.tsx';
import style from './conversation.module.css';

type BarProps = { conversation: Conversation };

/**
 * Restoring is offered only to those who can manage the conversation; others see the sentence and
 * what LeftMessage shows.
 */
export function ArchivedBar({ conversation }: BarProps) {
  const { restore } = useArchiveForEveryone();
  const name = conversationTitle(conversation);
  return (
    <div role="status" className={style.bar}>
      <p>{translate('{name} is archived. Nothing new can be written here.', { name })}</p>
      {conversation.can.manage && (
        <Button variant="secondary" onClick={() => restore(conversation)}>
          {translate('Restore for everyone')}
        </Button>
      )}
      <LeftMessage conversationId={conversation.id} parentId={null} />
    </div>
  );
}

/** Whether the person could write there, once they have joined. */
export const mayJoin = ({ kind, joined, archived, can }: Conversation): boolean =>
  kind === 'channel' && !joined && !archived && can.post;

/** For whoever was taken out while they had it open. */
export function TakenOutBar({ conversation, parentId }: BarProps & { parentId: string | null }) {
  // The conversation's own screen passes null as parentId.
  const name = conversationTitle(conversation);
  // The status role sits on the sentence alone, so changes inside LeftMessage are not announced
  // along with it.
  return (
    <div className={style.bar}>
      <p role="status">{translate('You are no longer in {name}, so you cannot write here.', { name })}</p>
      <LeftMessage conversationId={conversation.id} parentId={parentId} />
    </div>
  );
}

/**
 * Meant for a conversation that passes mayJoin: a channel that is not archived, not yet joined,
 * and where the person could post.
 */
export function ChannelJoinBar({ conversation }: BarProps) {
  const join = useRef<HTMLButtonElement>(null);
  // Undefined without a reply context or without a target, and then the focus stays where it is.
  // Taking the id and not the whole target keeps the effect from running again when the same
  // message arrives as a new object.
  const answered = useReplyContext()?.target?.id;
  // Whoever wants to answer a message has to join first.
  useEffect(() => {
    if (answered) join.current?.focus();
  }, [answered]);
  // While the request runs the button is busy. If it fails, the bar stays with the error above the
  // sentence, and another click clears that error and tries again.
  const joining = useMutation({ mutationFn: () => joinChannel(conversation.id) });
  const name = conversationTitle(conversation);
  return (
    <div className={style.bar}>
      <ErrorNotice error={joining.error} />
      <ReplyingBar />
      <p>{translate('You are reading {name}. Join to write here and see it in your sidebar.', { name })}</p>
      <Button ref={join} busy={joining.isPending} onClick={() => joining.mutate()}>
        {translate('Join {name}', { name })}
      </Button>
    </div>
  );
}
