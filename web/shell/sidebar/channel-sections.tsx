/*
 * Draws the channels in the sidebar: a section for each group, and one for the channels that are
 * left over. Both kinds get their folding and actions from the caller, keep no state themselves
 * and hand each channel to the memoized `ChannelRow`. They fold differently: a group still shows
 * its unread channels, while the other section hides its whole content. Guests get no tools in
 * either.
 */
import { Compass, FolderPlus, Plus } from 'lucide-react';
import { memo } from 'react';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { ArchiveForEveryone } from '#web/chat/channels/archive.tsx';
import { SwipeRow } from '#web/chat/channels/swipe-row.tsx';
import { ChannelGroupMenu } from '#web/chat/sidebar/channel-group-menu.tsx';
import { conversationTitle, type SidebarSections } from '#web/foundation/chat-sidebar.tsx';
import { useIsGuest } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { SidebarLink } from '#web/foundation/ui/sidebar-link.tsx';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { ConversationLink } from './conversation-link.tsx';
import { type Folding, Section } from './section.tsx';
import style from './sidebar.module.css';

/**
 * Spread into separate props of `ChannelRow`, so its memo compares the two values and not the
 * object around them. A new object with the same values redraws no row, but a new `onArchive`
 * function redraws them all.
 */
type ChannelActions = { isMovable: boolean; onArchive: ArchiveForEveryone['ask'] };

/**
 * The group and its channels are taken over from one entry of the arranged sections; the rest is
 * about how that entry is shown.
 */
type GroupSectionProps = SidebarSections['groups'][number] & {
  isFirst: boolean;
  isLast: boolean;
  folding: Folding;
  /** What is listed as unread never hides. */
  unreadIds: ReadonlySet<string>;
  actions: ChannelActions;
};

/** Channels that the person keeps together. */
export function GroupSection({
  group,
  channels,
  isFirst,
  isLast,
  folding,
  unreadIds,
  actions,
}: GroupSectionProps) {
  // For a guest `tools` becomes false, which React draws as nothing.
  const isGuest = useIsGuest();
  return (
    <Section
      title={group.name}
      folding={folding}
      tools={
        !isGuest && (
          <ChannelGroupMenu
            group={group}
            first={isFirst}
            last={isLast}
            onEdit={() => openDialog({ name: 'channelGroup', groupId: group.id })}
            className={style.tool}
          />
        )
      }
    >
      {channels
        .filter(({ id }) => !folding.isFolded || unreadIds.has(id))
        .map((channel) => (
          <ChannelRow key={channel.id} channel={channel} {...actions} />
        ))}
    </Section>
  );
}

/**
 * `side` only decides whether groups can be made; the channels to list come from `sections.rest`.
 */
type OtherChannelsProps = {
  side: ChatSidebar;
  sections: SidebarSections;
  folding: Folding;
  actions: ChannelActions;
};

/**
 * The heading depends on whether there are groups: with one or more it reads “Other channels”,
 * with none plain “Channels”. Folding also hides the link for browsing, which guests do not get
 * even when the section is open.
 */
export function OtherChannels({ side, sections, folding, actions }: OtherChannelsProps) {
  const isMember = !useIsGuest();
  return (
    <Section
      title={sections.groups.length > 0 ? translate('Other channels') : translate('Channels')}
      folding={folding}
      tools={isMember && <ChannelTools canGroup={side.groups !== undefined && side.channels.length > 0} />}
    >
      {!folding.isFolded &&
        sections.rest.map((channel) => <ChannelRow key={channel.id} channel={channel} {...actions} />)}
      {!folding.isFolded && isMember && (
        <li>
          <SidebarLink to="/app/chat" end icon={<Compass />} name={translate('Browse channels')} />
        </li>
      )}
    </Section>
  );
}

/**
 * `canGroup` governs the first button only. With `groups` as an empty list and three channels it
 * is true, so a first group can be made; with `groups` undefined or no channels it is false.
 */
function ChannelTools({ canGroup }: { canGroup: boolean }) {
  return (
    <>
      {canGroup && (
        <IconButton
          label={translate('New group')}
          title={translate('Group your channels')}
          icon={<FolderPlus />}
          className={style.tool}
          onClick={() => openDialog({ name: 'channelGroup' })}
        />
      )}
      <IconButton
        label={translate('New channel')}
        data-help="create-channel"
        icon={<Plus />}
        className={style.tool}
        onClick={() => openDialog({ name: 'newChannel' })}
      />
    </>
  );
}

/**
 * Redrawn by its parent only when the channel object, `isMovable` or `onArchive` changes, so an
 * unchanged channel should keep its identity between updates of the list.
 */
const ChannelRow = memo(function ChannelRow({
  channel,
  isMovable,
  onArchive,
}: ChannelActions & { channel: Conversation }) {
  // Someone who may not manage the channel passes undefined on to the row, not a function that
  // does nothing. The new arrow function at each draw does no harm to the memo above, as it is
  // made inside it.
  const archive = channel.can.manage ? () => onArchive(channel) : undefined;
  return (
    <li>
      <SwipeRow label={conversationTitle(channel)} onArchive={archive}>
        <ConversationLink conversation={channel} isMovable={isMovable} />
      </SwipeRow>
    </li>
  );
});
