/*
 * Asks whether a board should really be deleted and carries it out. The caller owns the open
 * state: a board opens the question, and `onClose` must lead to null. A failure leaves the dialog
 * open with its error, so that it can be confirmed again.
 */
import { useMutation } from '@tanstack/react-query';
import { notePlace } from '#web/foundation/note-place.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { deleteBoard } from '../queries.ts';

type Props = {
  /** Null closes the question. */
  board: { id: string; isFinished: boolean } | null;
  onClose: () => void;
  onDeleted?: () => void;
};

export function DeleteBoardDialog({ board, onClose, onDeleted }: Props) {
  const deletion = useMutation({
    mutationFn: deleteBoard,
    onMutate: notePlace,
    // The board may hear of it before the answer is here, and go with this dialog.
    onSuccess: (_, _id, isStillHere) => {
      // Closes wherever the person is now, while `onDeleted` runs only if they are still where
      // they confirmed.
      onClose();
      if (isStillHere()) onDeleted?.();
    },
  });
  // The component outlives the question, so without the reset an old error would greet the next
  // board.
  const close = () => {
    onClose();
    deletion.reset();
  };
  return (
    <ConfirmDialog
      open={board !== null}
      danger
      title={translate('Delete this board?')}
      text={
        <>
          <p>
            {translate(
              'The board and its pictures and files are deleted for good. A PDF already sent to a chat stays there.',
            )}
          </p>
          {board && !board.isFinished && <p>{translate('Everyone on the board is taken off it.')}</p>}
          <ErrorNotice error={deletion.error} />
        </>
      }
      confirmLabel={translate('Delete board')}
      busy={deletion.isPending}
      onConfirm={() => board && deletion.mutate(board.id)}
      onCancel={close}
    />
  );
}
