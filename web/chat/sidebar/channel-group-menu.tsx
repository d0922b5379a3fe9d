/*
 * Offers the options of one channel group in a menu: edit, move up or down, delete. Editing is
 * left to the caller through onEdit, while moving and deleting send their requests from here.
 */
import { ArrowDown, ArrowUp, Ellipsis, SquarePen, Trash2 } from 'lucide-react';
import type { ChannelGroup } from '#shared/records/chat.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { menuItems } from '../rows/menu-items.tsx';
import { changeGroup, deleteGroup } from './queries.ts';

type ChannelGroupMenuProps = {
  group: ChannelGroup;
  /**
   * The first group has no entry for moving up, and the last none for moving down; a group that is
   * both shows neither.
   */
  first: boolean;
  last: boolean;
  onEdit: () => void;
  className?: string;
};

export function ChannelGroupMenu({ group, first, last, onEdit, className }: ChannelGroupMenuProps) {
  const { id, name } = group;
  const toast = useToast();
  // Sends just the direction, not a position, so the server works out the new order. No toast
  // follows a move.
  const moving = useAction((move: 'up' | 'down') => changeGroup(id, { move }));
  // The second function runs after the deletion has succeeded, with the name the group had at this
  // render.
  const deleting = useAction(
    () => deleteGroup(id),
    () => toast(translate('{name} deleted. Its channels are under Channels again.', { name })),
  );
  return (
    <Menu
      trigger={(attributes) => (
        <IconButton
          label={translate('{name}: group options', { name })}
          icon={<Ellipsis />}
          {...(className && { className })}
          {...attributes}
        />
      )}
      items={(close) => {
        // Binds the entries to this menu's close function, so each needs only its icon, text and
        // action.
        const item = menuItems(close);
        return (
          <>
            {item(<SquarePen />, translate('Edit name and channels'), onEdit)}
            {!first && item(<ArrowUp />, translate('Move up'), () => moving.mutate('up'))}
            {!last && item(<ArrowDown />, translate('Move down'), () => moving.mutate('down'))}
            {item(<Trash2 />, translate('Delete group'), () => deleting.mutate(), true)}
          </>
        );
      }}
    />
  );
}
