/*
 * Draws a ticket's internal discussion in two steps. The ticket id is first turned into the
 * discussion's record by `discussionQuery`; only then does the inner component load the
 * conversation by that record's id. The message list and the composer share one sender and stand
 * inside the same providers. One flag above both decides whether the composer is folded and
 * whether an empty list shows its hint.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { ComposerTargetProvider } from '#web/files/public/sending/composer-target.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ChatComposer } from '../composer/chat-composer.tsx';
import { lastAnswerableMessage } from '../composer/quick-answers.ts';
import { discussionQuery } from '../data/queries.ts';
import { useMessageSender } from '../data/use-message-sender.ts';
import { useConversationMessages } from '../data/use-messages.ts';
import { MessageList } from '../list/message-list.tsx';
import { MessageJumpProvider } from '../rows/reply-context.tsx';
import style from './ticket-discussion.module.css';

type TicketDiscussionProps = {
  ticketId: string;
  /** It stands in the ticket's own page. */
  embedded?: boolean;
  /**
   * Also starts the composer unfolded, even where it is embedded.
   */
  autoFocus?: boolean;
};

/** What the team says among itself about a ticket. */
export function TicketDiscussion({ ticketId, ...discussion }: TicketDiscussionProps) {
  const { data, error } = useQuery(discussionQuery(ticketId));
  // Data goes before the error, so a failed refetch leaves a loaded discussion on screen. The key
  // mounts the component anew for another discussion: `isWriting` must not carry over from one
  // ticket to the next.
  if (data) return <Discussion key={data.id} id={data.id} {...discussion} />;
  return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={1} />;
}

type DiscussionProps = Omit<TicketDiscussionProps, 'ticketId'> & { id: string };

function Discussion({ id, embedded = false, autoFocus = false }: DiscussionProps) {
  const { conversation, pages, error } = useConversationMessages(id);
  const sender = useMessageSender(id);
  // Most tickets need no discussion: until somebody writes, it takes the room of one line. Then it keeps its own.
  const [isWriting, setWriting] = useState(autoFocus || !embedded);
  // Stands below the hooks, which React needs in the same order on each render.
  if (!conversation) return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={1} />;
  // `onWriting` only ever sets the flag to true, so an unfolded box stays open until the component
  // is mounted anew. While newer messages are not loaded, the last one here is not the latest, so
  // `answering` gets nothing.
  return (
    <ComposerTargetProvider>
      <MessageJumpProvider>
        <div
          className={classes(
            style.discussion,
            embedded && style.embedded,
            !isWriting && pages.messages.length === 0 && style.quiet,
          )}
        >
          <MessageList
            conversation={conversation}
            {...pages}
            sender={sender}
            empty={
              isWriting && (
                <p className={style.nothing}>
                  {translate(
                    'Ask a teammate, note a decision, or @mention someone. The customer never sees this.',
                  )}
                </p>
              )
            }
          />
          <ChatComposer
            conversation={conversation}
            sender={sender}
            placeholder={translate('Write to your team about this ticket…')}
            audience={translate('Team only · discussion of #{number}. The customer never sees this.', {
              number: conversation.ticket?.number ?? '',
            })}
            autoFocus={autoFocus}
            isFolded={!isWriting}
            onWriting={() => setWriting(true)}
            answering={pages.hasNewer ? undefined : lastAnswerableMessage(pages.messages)}
          />
        </div>
      </MessageJumpProvider>
    </ComposerTargetProvider>
  );
}
