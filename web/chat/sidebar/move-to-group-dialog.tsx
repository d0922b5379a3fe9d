/*
 * Lets a person choose one of their groups for a channel, take it out of its present group, or go
 * on to make a new group. All changes run through one mutation, whose argument is the chosen group
 * or null for none. It writes the full channel list of a single group, tells the result in a toast
 * and closes; an error stays in the open drawer instead.
 */
import { useMutation } from '@tanstack/react-query';
import { Check, Folder, FolderPlus } from 'lucide-react';
import type { ChannelGroup, ChatSidebar } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { fillGroup } from './queries.ts';
import style from './sidebar.module.css';

type MoveToGroupDialogProps = {
  side: ChatSidebar;
  channelId: string;
  /**
   * Called when a new group is wanted; this dialog neither makes it nor closes itself then.
   */
  onNewGroup: () => void;
  onClose: () => void;
};

/** Puts a channel into one of the person's groups, or takes it out. */
export function MoveToGroupDialog({ side, channelId, onNewGroup, onClose }: MoveToGroupDialogProps) {
  const toast = useToast();
  const { groups = [] } = side;
  const channel = side.channels.find(({ id }) => id === channelId);
  // Empty only if the channel is not in the sidebar, and then nothing is rendered below.
  const name = channel ? conversationTitle(channel) : '';
  // The first group that holds the channel, or undefined. It is the very object from groups, so
  // the list can compare by identity to mark and disable its row.
  const current = groups.find(({ conversationIds }) => conversationIds.includes(channelId));
  // Gives a new array and leaves the group's own list as it is.
  const without = ({ conversationIds }: ChannelGroup) => conversationIds.filter((id) => id !== channelId);

  const moving = useMutation({
    /** Null: out of the group that it is in. */
    mutationFn: async (target: ChannelGroup | null) => {
      // The channel is filtered out before it is appended, so it cannot stand twice. A target with
      // a and b becomes a, b, c for channel c. No request goes to the group that it leaves. With
      // null, the present group is written without the channel: a, b, c becomes a, b. With null
      // and no present group, nothing is sent.
      if (target) await fillGroup(target.id, [...without(target), channelId]);
      else if (current) await fillGroup(current.id, without(current));
    },
    // The second argument is what mutate was called with, so null tells the two sentences apart
    // here too.
    onSuccess: (_, target) => {
      toast(
        target
          ? translate('{channel} moved to {group}', { channel: name, group: target.name })
          : translate('{channel} is under Other channels again.', { channel: name }),
      );
      onClose();
    },
  });
  // Stands after the hooks, which must run in the same order on each render. The channel can go
  // from the sidebar data while the dialog is open.
  if (!channel) return null;
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Move {name}', { name })}
      footer={
        <Button variant="secondary" onClick={onClose}>
          {translate('Cancel')}
        </Button>
      }
    >
      <ErrorNotice error={moving.error} />
      <p className={fields.hint}>
        {translate('Only you see your groups. Channels stay the same for everyone.')}
      </p>
      {groups.length > 0 && (
        <ul aria-label={translate('Groups')} className={style.groups}>
          {groups.map((group) => (
            <li key={group.id}>
              <PlainButton
                className={panel.row}
                disabled={moving.isPending || group === current}
                onClick={() => moving.mutate(group)}
              >
                <Folder />
                <span dir="auto" className={text.clip} title={group.name}>
                  {group.name}
                </span>
                {group === current && (
                  <small>
                    <Check />
                    {translate('In this group')}
                  </small>
                )}
              </PlainButton>
            </li>
          ))}
        </ul>
      )}
      <div className={style.otherWays}>
        <Button variant="secondary" icon={<FolderPlus />} disabled={moving.isPending} onClick={onNewGroup}>
          {translate('New group…')}
        </Button>
        {current && (
          <Button variant="ghost" disabled={moving.isPending} onClick={() => moving.mutate(null)}>
            {translate('Take out of {group}', { group: current.name })}
          </Button>
        )}
      </div>
    </Drawer>
  );
}
