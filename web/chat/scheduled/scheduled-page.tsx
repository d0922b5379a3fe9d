/*
 * Shows the messages a person has waiting, grouped by conversation, and lets them be edited. The
 * page holds the edit dialog and hands its opener down through the list to each row. The list
 * reads the messages and, separately, the sidebar, from which the headings take their names.
 * Guests are sent to the home page instead.
 */
import { Link, Navigate } from 'react-router';
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import panel from '#web/foundation/look/panel.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useEditScheduled } from './edit-scheduled.tsx';
import { useScheduledMessages } from './queries.ts';
import { ScheduledRow } from './scheduled-row.tsx';

export function ScheduledPage() {
  // Stands above the return for guests, because hooks must run in the same order on every render.
  const { edit, dialog } = useEditScheduled();
  // Their messages go at once.
  if (useIsGuest()) return <Navigate to="/app/home" replace />;
  return (
    <>
      <PageHead
        title={translate('Scheduled')}
        lead={translate('Messages waiting to be sent. Only you can see them.')}
      />
      <section tabIndex={-1} aria-label={translate('Scheduled messages')} className={panel.column}>
        <WaitingMessages onEdit={edit} />
      </section>
      {dialog}
    </>
  );
}

function WaitingMessages({ onEdit }: { onEdit: (message: ScheduledMessage) => void }) {
  const { data: messages, error } = useScheduledMessages();
  const nameOf = useConversationNames();
  // An error takes the place of the list only if nothing was ever loaded: after a failed refresh
  // the earlier messages stay.
  if (error && !messages) return <ErrorNotice error={error} />;
  if (!messages) return <SkeletonRows />;
  if (messages.length === 0) {
    return (
      <EmptyState
        tint="sky"
        title={translate('Nothing scheduled')}
        text={translate('Write a message and press the clock beside Send to send it later.')}
      />
    );
  }
  // Groups stand in the order in which their conversations first turn up, and messages keep their
  // order within them. Messages from the conversations A, B, A give A with two rows, then B with
  // one.
  const byConversation = Map.groupBy(messages, ({ conversationId }) => conversationId);
  const places = [...byConversation].map(([id, waiting]) => (
    <section key={id} className={panel.panel} aria-label={nameOf(id)}>
      <header className={panel.head}>
        <h2 dir="auto">
          <Link to={`/app/chat/${id}`}>{nameOf(id)}</Link>
        </h2>
      </header>
      <ul className={panel.rows}>
        {waiting.map((message) => (
          <ScheduledRow key={message.id} message={message} onEdit={onEdit} hasLink />
        ))}
      </ul>
    </section>
  ));
  return <div className={panel.column}>{places}</div>;
}

/**
 * Gives a function that names a conversation by its id. Until the sidebar is loaded, or for a
 * conversation it does not list, the answer is the general word "Conversation".
 */
function useConversationNames(): (id: string) => string {
  const { data: side } = useChatSidebar();
  const known = [...(side?.channels ?? []), ...(side?.direct ?? [])];
  return (id) => {
    const conversation = known.find((one) => one.id === id);
    return conversation ? conversationTitle(conversation) : translate('Conversation');
  };
}
