/** What team chat gives to the frame. */
import type { FrameParts } from '#web/foundation/feature.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useArchiveForEveryone } from './channels/archive.tsx';
import { SwipeRow } from './channels/swipe-row.tsx';
import { usePrefetchMessages } from './data/prefetch.ts';
import { useRememberRecentConversations } from './data/recent-conversations.ts';
import { UnsentMessages } from './data/unsent-messages.tsx';
import { ScheduledNavLink } from './scheduled/scheduled-nav-link.tsx';
import { ChannelGroupMenu } from './sidebar/channel-group-menu.tsx';
import { SpeedDial } from './sidebar/speed-dial.tsx';

export const parts: FrameParts = {
  ChannelGroupEditor: onDemand(
    async () => (await import('./sidebar/channel-group-editor.tsx')).ChannelGroupEditor,
  ),
  ChannelGroupMenu,
  MoveToGroupDialog: onDemand(
    async () => (await import('./sidebar/move-to-group-dialog.tsx')).MoveToGroupDialog,
  ),
  NewChannelDialog: onDemand(
    async () => (await import('./channels/new-channel-dialog.tsx')).NewChannelDialog,
  ),
  NewMessageDialog: onDemand(
    async () => (await import('./channels/new-message-dialog.tsx')).NewMessageDialog,
  ),
  ScheduledNavLink,
  SpeedDial,
  SwipeRow,
  UnsentMessages,
  useArchiveForEveryone,
  usePrefetchMessages,
  useRememberRecentConversations,
};
