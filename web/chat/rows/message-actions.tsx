/*
 * Draws the buttons beside a message and the menu behind them, and carries out what is chosen
 * there. Which of reacting, replying and threads are offered depends on the callbacks passed in,
 * while `can` on the message decides about pinning, editing and deleting. Saving, pinning and
 * deleting go through `useAction`: its first function sends the change, its second refreshes,
 * tells or closes. Dialogs are held in state beside the menu, because an item made by `menuItems`
 * closes the menu before it acts.
 */
import {
  Bookmark,
  BookmarkX,
  Ellipsis,
  MessageSquareText,
  Pin,
  PinOff,
  Reply,
  SmilePlus,
  SquarePen,
  Trash2,
} from 'lucide-react';
import { Fragment, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { deleteMessage, pinMessage, saveMessage } from '../data/queries.ts';
import { refreshMessage } from '../data/refresh-message.ts';
import { messageMenu } from '../features.ts';
import type { MessageMenuEntry } from '../public/in-chat.ts';
import { ReactItems } from '../reactions/react-items.tsx';
import { menuItems } from './menu-items.tsx';
import type { RowConversation } from './row-conversation.ts';

type MessageActionsProps = {
  message: ChatMessage;
  conversation: RowConversation;
  /**
   * Reached only through the menu, and only when `can.edit` is set. The row holds the editing
   * state, not this component.
   */
  onEdit: () => void;
  /** Shows the quick reactions. Absent where nobody can react any more. */
  onReact?: (() => void) | undefined;
  /** Absent where the message cannot be answered so. */
  onReply?: (() => void) | undefined;
  /**
   * It may be given and still not be offered: `isThreaded` below has the last word.
   */
  onOpenThread?: (() => void) | undefined;
};

/** What one can do with a message: the most used at hand, everything in a menu. */
export function MessageActions({
  message,
  conversation,
  onEdit,
  onReact,
  onReply,
  onOpenThread,
}: MessageActionsProps) {
  const { kind, saved, pinned, can } = message;
  // Held here and not inside the menu: choosing Delete closes the menu first, and the dialog has
  // to outlive it.
  const [isDeleting, setDeleting] = useState(false);
  // Both are hooks, so they are called here on each render and not in the `items` callback, which
  // runs outside the rules for hooks.
  const [save, pin] = [useSave(message), usePin(message)];
  const isGuest = useIsGuest();
  // Asked when the menu opens: what one can do may depend on more than the message.
  const entries = () =>
    messageMenu.filter(({ isOn, membersOnly }) => isOn(message, conversation) && !(membersOnly && isGuest));
  // The entry whose dialog is showing, or null. The dialog is mounted only while this is set, so
  // what it keeps in its own state is gone after closing.
  const [opened, setOpened] = useState<MessageMenuEntry | null>(null);
  const act = useAct(message);
  // An entry with `act` runs at once and leaves `opened` alone. One without it is stored, and its
  // `Dialog` is then drawn next to the menu.
  const choose = (entry: MessageMenuEntry) => ('act' in entry ? act(entry) : setOpened(entry));
  // System messages, tickets and conversations where the reader may not post have no threads. In a
  // ticket, for example, `openThread` becomes undefined although the row passed a callback, so the
  // button and the menu item disappear together.
  const isThreaded = kind !== 'system' && conversation.kind !== 'ticket' && conversation.can.post;
  const openThread = isThreaded ? onOpenThread : undefined;
  return (
    <>
      {onReact && (
        <IconButton size="sm" label={translate('Add a reaction')} icon={<SmilePlus />} onClick={onReact} />
      )}
      {onReply && (
        <IconButton
          size="sm"
          label={translate('Reply')}
          icon={<Reply className="icon-flip" />}
          onClick={onReply}
        />
      )}
      {openThread && (
        <IconButton
          size="sm"
          label={translate('Reply in thread')}
          icon={<MessageSquareText />}
          onClick={openThread}
        />
      )}
      <Menu
        trigger={(attributes) => (
          <IconButton size="sm" label={translate('More actions')} icon={<Ellipsis />} {...attributes} />
        )}
        items={(close) => {
          // `item` is a plain function that returns a button, not a component, and it is bound to
          // the `close` of this one menu.
          const item = menuItems(close);
          return (
            <>
              {onReact && (
                <div role="group" aria-label={translate('React')}>
                  <ReactItems message={message} close={close} />
                  {item(<SmilePlus />, translate('Any emoji'), onReact)}
                  <hr />
                </div>
              )}
              {onReply && item(<Reply className="icon-flip" />, translate('Reply'), onReply)}
              {openThread && item(<MessageSquareText />, translate('Reply in thread'), openThread)}
              {saved
                ? item(<BookmarkX />, translate('Remove from saved'), save)
                : // They have no page on which it would stand.
                  !isGuest && item(<Bookmark />, translate('Save for later'), save)}
              {can.pin &&
                (pinned
                  ? item(<PinOff />, translate('Unpin'), pin)
                  : item(<Pin />, translate('Pin to this conversation'), pin))}
              {entries().map((entry) => (
                <Fragment key={entry.label}>
                  {item(entry.icon, translate(entry.label), () => choose(entry))}
                </Fragment>
              ))}
              {can.edit && item(<SquarePen />, translate('Edit'), onEdit)}
              {can.delete && item(<Trash2 />, translate('Delete'), () => setDeleting(true), true)}
            </>
          );
        }}
      />
      {opened && 'Dialog' in opened && (
        <opened.Dialog message={message} conversation={conversation} onClose={() => setOpened(null)} />
      )}
      {can.delete && (
        <DeleteDialog message={message} isOpen={isDeleting} onClose={() => setDeleting(false)} />
      )}
    </>
  );
}

/** Does what another feature's entry is there for. */
function useAct(message: ChatMessage) {
  // `told` is what the entry's `act` gives back. The message is refreshed either way, but a toast
  // appears only when there are words for it.
  const toast = useToast();
  const { mutate } = useAction(
    ({ act }: Extract<MessageMenuEntry, { act: unknown }>) => act(message),
    (told) => {
      refreshMessage(message);
      if (told) toast(told);
    },
  );
  return mutate;
}

/**
 * Gives a function that turns the saved state round.
 */
function useSave(message: ChatMessage): () => void {
  const toast = useToast();
  // `saved` is the state that this render shows. If it is true, `saveMessage(id, false)` is sent
  // and no toast follows; if it is false, true is sent and the toast says where to find the
  // message.
  const { id, saved } = message;
  const { mutate } = useAction(
    () => saveMessage(id, !saved),
    () => {
      refreshMessage(message);
      if (saved) return;
      toast(
        isPhoneLayout() ? translate('Saved. Find it in Activity.') : translate('Saved. Find it in My Work.'),
      );
    },
  );
  return mutate;
}

/**
 * Turns the pin round as `useSave` does the bookmark: with `pinned` false it sends true and tells
 * of it, with `pinned` true it sends false and says nothing.
 */
function usePin(message: ChatMessage): () => void {
  const toast = useToast();
  const { id, pinned } = message;
  const { mutate } = useAction(
    () => pinMessage(id, !pinned),
    () => {
      if (!pinned) toast(translate('Pinned to the conversation'));
    },
  );
  return mutate;
}

type DeleteDialogProps = { message: ChatMessage; isOpen: boolean; onClose: () => void };

/**
 * Stays mounted as long as the message can be deleted, and `isOpen` alone shows or hides it.
 */
function DeleteDialog({ message, isOpen, onClose }: DeleteDialogProps) {
  // `onClose` is handed over as the second function, so confirming does not close the dialog by
  // itself. Until then `isPending` keeps it busy.
  const deleting = useAction(() => deleteMessage(message.id), onClose);
  return (
    <ConfirmDialog
      open={isOpen}
      title={translate('Delete this message?')}
      text={translate('It will say “Message deleted”. Replies to it stay.')}
      confirmLabel={translate('Delete')}
      danger
      busy={deleting.isPending}
      onConfirm={() => deleting.mutate()}
      onCancel={onClose}
    />
  );
}
