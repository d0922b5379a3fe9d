/*
 * Shows a strip over a draft board and, behind its button, a dialog that approves the board and
 * may name a chat to share it to. The picked place is kept in local state until the mutation sends
 * it; success raises a toast, closes the dialog and takes the strip away. A sample gets the strip
 * without the button, so nothing opens the dialog for it.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { type SummaryPlace, SummaryPlacePicker } from '#web/assistant/public/summary-place-picker.tsx';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { approveBoard } from '../queries.ts';
import style from './ending.module.css';

type Props = {
  boardId: string;
  /** It is made up, and cannot be shared. */
  isSample: boolean;
  /** Otherwise from a meeting's summary. */
  fromChat?: boolean;
};

/** Over a board that the assistant laid out, until its person makes it the team's. */
export function SibboDraftBar({ boardId, isSample, fromChat = false }: Props) {
  const id = useId();
  const toast = useToast();
  const { data: side } = useChatSidebar();
  const [isOpen, setOpen] = useState(false);
  const [isApproved, setApproved] = useState(false);
  const [place, setPlace] = useState<SummaryPlace>(null);
  const approving = useMutation({
    // With no place picked this sends null: the board is approved without going to a chat.
    mutationFn: () => approveBoard(boardId, place?.id ?? null),
    onSuccess: () => {
      // The sidebar's lists only serve to name the chat in the toast. Without a match, as when
      // nothing was picked, the toast has the general words.
      const shared = [...(side?.channels ?? []), ...(side?.direct ?? [])].find(
        (conversation) => conversation.id === place?.id,
      );
      toast(
        shared
          ? translate('Shared to {name}', { name: conversationTitle(shared) })
          : translate('Approved. Everyone in your vavado can open it now.'),
      );
      setOpen(false);
      // Hides the strip at once, without waiting for other data to tell that the board is
      // approved. It is local state, so a new mount starts from false again.
      setApproved(true);
    },
  });
  if (isApproved) return null;
  const about = fromChat
    ? translate('Laid out by Sibbo from your chat. Change anything, then share it.')
    : translate("Laid out by Sibbo from your meeting's approved summary. Change anything, then share it.");
  const open = () => {
    // The mutation keeps the error of its last attempt. Without the reset, a dialog that was
    // closed after a failure would open with the old notice.
    approving.reset();
    setOpen(true);
  };
  // While the approval is under way the dialog stays, however one tries to dismiss it, so that a
  // failure is told where it was asked for. The picked place outlives closing, because it belongs
  // to the strip.
  const close = () => !approving.isPending && setOpen(false);
  return (
    <section
      aria-label={translate('Draft')}
      title={isSample ? undefined : about}
      className={style.draft}
      data-board-chrome
    >
      <p>
        <b>{translate('Draft · only you see it')}</b>{' '}
        {isSample ? (
          translate("This is a sample board, made without an AI engine. It can't be shared.")
        ) : (
          <span className={text.hidden}>{about}</span>
        )}
      </p>
      {!isSample && (
        <Button size="sm" onClick={open}>
          {translate('Approve and share')}
        </Button>
      )}
      <Modal open={isOpen} onDismiss={close} labelledBy={id} className={dialogs.confirm}>
        <h2 id={id}>{translate('Approve and share')}</h2>
        <div className={style.approve}>
          <SummaryPlacePicker
            value={place}
            onChange={setPlace}
            label={translate('Where to share it')}
            none={translate('Choose a chat')}
            hint={translate("Leave it empty to only add it to your vavado's boards.")}
          />
          <ErrorNotice error={approving.error} />
        </div>
        <div className={dialogs.actions}>
          <Button busy={approving.isPending} onClick={() => approving.mutate()}>
            {translate('Approve')}
          </Button>
          <Button variant="secondary" disabled={approving.isPending} onClick={close}>
            {translate('Cancel')}
          </Button>
        </div>
      </Modal>
    </section>
  );
}
