/*
 * Keeps which of the frame's dialogs is open in one store outside React, so that `openDialog` can
 * be called from anywhere without a context. `FrameDialogs` follows that store and draws the
 * dialog it names. There is one value, so opening a dialog replaces the one before.
 */
import { useEffect } from 'react';
import {
  ChannelGroupEditor,
  MoveToGroupDialog,
  NewChannelDialog,
  NewMessageDialog,
} from '#web/chat/frame.tsx';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { createStore, useStore } from '#web/foundation/store.ts';
import { ProfileSheet } from '#web/work/frame.tsx';
import { FramePart } from './frame-part.tsx';

/** The dialogs that the sidebar, the phone's Home and You and the buttons in the corner open. */
type FrameDialog =
  | { name: 'profile' | 'newChannel' | 'newMessage' }
  /** Without `groupId` a new group, which starts with some channels. */
  | { name: 'channelGroup'; groupId?: string; channelIds?: readonly string[] }
  | { name: 'moveToGroup'; channelId: string };

const opened = createStore<FrameDialog | null>(null);

export const openDialog = (dialog: FrameDialog): void => opened.set(dialog);

const close = () => opened.set(null);

/** Mounted once by the frame. */
export function FrameDialogs() {
  // The store outlives the frame. Without this cleanup a dialog left open would be there again at
  // the next mount.
  useEffect(() => close, []);
  const dialog = useStore(opened);
  const isDrawn = useFirstDrawn();
  // The profile sheet stays mounted and is told whether it is open; the others mount when named
  // and lose their state on closing.
  return (
    <FramePart asked={dialog?.name} onMissing={close}>
      {isDrawn && <ProfileSheet open={dialog?.name === 'profile'} onClose={close} />}
      {dialog?.name === 'newChannel' && <NewChannelDialog onClose={close} />}
      {dialog?.name === 'newMessage' && <NewMessageDialog onClose={close} />}
      {(dialog?.name === 'channelGroup' || dialog?.name === 'moveToGroup') && <GroupDialog dialog={dialog} />}
    </FramePart>
  );
}

function GroupDialog({ dialog }: { dialog: Extract<FrameDialog, { name: 'channelGroup' | 'moveToGroup' }> }) {
  const side = useChatSidebar().data;
  // The request stays in the store meanwhile, so the dialog appears as soon as the sidebar's data
  // is there.
  if (!side) return null;
  if (dialog.name === 'moveToGroup') {
    const { channelId } = dialog;
    const startGroup = () => openDialog({ name: 'channelGroup', channelIds: [channelId] });
    return <MoveToGroupDialog {...{ side, channelId }} onNewGroup={startGroup} onClose={close} />;
  }
  // Without a `groupId`, or with one that no group has, this is undefined.
  const group = side.groups?.find(({ id }) => id === dialog.groupId);
  return (
    <ChannelGroupEditor
      key={dialog.groupId}
      {...{ side, group }}
      preset={dialog.channelIds}
      onClose={close}
    />
  );
}
