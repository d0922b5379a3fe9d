/*
 * Shows the team chat overview: joined channels, direct messages, channels still open to join, and
 * archived ones. The first two come from the sidebar data, while `OtherChannels` runs its own
 * query, so either part can load or fail without holding up the other. Archiving and restoring go
 * through one shared `archive` object, and the buttons for starting something set one state that
 * decides which dialog is mounted.
 */
import { Plus, SquarePen } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useChannels } from '../public/queries.ts';
import { useArchiveForEveryone } from './archive.tsx';
import { ArchivedChannels } from './archived-channels.tsx';
import { ConversationRows } from './conversation-rows.tsx';
import { NewChannelDialog } from './new-channel-dialog.tsx';
import { NewMessageDialog } from './new-message-dialog.tsx';
import style from './team-chat-page.module.css';

/** Every conversation that the person has, and every channel that they could join. */
export function TeamChatPage() {
  // The skeleton and the error stand in only while there is no data. If an error comes along with
  // data, the lists stay on screen.
  const { data: side, error } = useChatSidebar();
  // `ask` and `restore` are handed down to the lists, but `archive.dialog` has to be rendered by
  // this page, or whatever it holds would never show.
  const archive = useArchiveForEveryone();
  // One value for both dialogs, so they cannot be open together. Each is mounted only while its
  // name is set, so its own state is gone after closing.
  const [starting, setStarting] = useState<'channel' | 'message' | null>(null);
  const close = () => setStarting(null);
  return (
    <>
      <PageHead
        title={translate('Team chat')}
        lead={translate('Talk with your team. Nothing here is ever sent to a customer.')}
        actions={
          <>
            <Button
              variant="secondary"
              icon={<Plus />}
              data-help="create-channel"
              onClick={() => setStarting('channel')}
            >
              {translate('New channel')}
            </Button>
            <Button
              icon={<SquarePen />}
              data-help="new-direct-message"
              onClick={() => setStarting('message')}
            >
              {translate('New message')}
            </Button>
          </>
        }
      />
      <div className={style.lists}>
        {!side && (error ? <ErrorNotice error={error} /> : <SkeletonRows />)}
        {side && (
          <>
            <List title={translate('Your channels')}>
              {side.channels.length > 0 ? (
                <ConversationRows rows={side.channels} onArchive={archive.ask} />
              ) : (
                <p>{translate('You have not joined any channels yet.')}</p>
              )}
            </List>
            <List title={translate('Direct messages')}>
              {side.direct.length > 0 ? (
                <ConversationRows rows={side.direct} />
              ) : (
                <p>
                  {translate('No direct messages yet.')}{' '}
                  <button type="button" className={text.link} onClick={() => setStarting('message')}>
                    {translate('Start one')}
                  </button>
                </p>
              )}
            </List>
          </>
        )}
        <List title={translate('More channels to join')}>
          <OtherChannels
            hasJoinedSome={(side?.channels.length ?? 0) > 0}
            onArchive={archive.ask}
            onMake={() => setStarting('channel')}
          />
        </List>
        <ArchivedChannels onRestore={archive.restore} />
      </div>
      {archive.dialog}
      {starting === 'channel' && <NewChannelDialog onClose={close} />}
      {starting === 'message' && <NewMessageDialog onClose={close} />}
    </>
  );
}

/**
 * The common frame of the sections built on this page: a panel with its title as a heading.
 */
const List = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={panel.panel}>
    <header className={panel.head}>
      <h2>{title}</h2>
    </header>
    {children}
  </section>
);

type OtherChannelsProps = {
  /**
   * Tells two empty results apart: someone who has joined channels and has none left, and someone
   * with no channels at all, who is invited to make one.
   */
  hasJoinedSome: boolean;
  onArchive: (conversation: Conversation) => void;
  onMake: () => void;
};

/**
 * Goes through its cases in order: no data yet, channels left to join, none left, none at all. The
 * order matters, since an empty list means something only after the data has arrived.
 */
function OtherChannels({ hasJoinedSome, onArchive, onMake }: OtherChannelsProps) {
  const { data: channels, error } = useChannels();
  if (!channels) return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={3} />;
  // Joined channels already stand in the list above, so they are left out here. With three
  // channels of which two are joined, one row remains.
  const others = channels.filter(({ joined }) => !joined);
  if (others.length > 0) return <ConversationRows rows={others} toBrowse onArchive={onArchive} />;
  if (hasJoinedSome) return <p>{translate('You are in every open channel.')}</p>;
  return (
    <EmptyState
      title={translate('No channels yet')}
      text={translate(
        'Make one per team, project or kind of work, such as #tax-season or #front-desk, and say what belongs there.',
      )}
      action={<Button onClick={onMake}>{translate('Make the first channel')}</Button>}
    />
  );
}
