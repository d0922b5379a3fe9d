/*
 * Joins the finishing dialog to the board's state and to the request that ends the board. The
 * dialog is open for as long as this is mounted, so the parent has to take it away when `onClose`
 * is called.
 */
import { useMutation } from '@tanstack/react-query';
import { translate } from '#web/foundation/words.ts';
import { finishBoard } from '../queries.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { isConfidential } from './confidential.ts';
import { FinishBoardDialog } from './finish-board-dialog.tsx';

type Props = {
  store: BoardStore;
  boardId: string;
  onClose: () => void;
  onFinished: () => void;
};

/** A host ends the board for everyone. */
export function FinishBoard({ store, boardId, onClose, onFinished }: Props) {
  const place = useBoardState(store, ({ board }) => board?.finishTo?.name);
  // A board that is not there yet counts as having no guests.
  const hasGuests = useBoardState(store, ({ board }) => board?.finishToHasGuests === true);
  const finishing = useMutation({
    mutationFn: (choice: { sendPdf: boolean; toGuests: boolean }) => finishBoard(boardId, choice),
    // Only success closes the dialog. After a failure it stays open with the error, and the person
    // can choose again.
    onSuccess: () => {
      onClose();
      onFinished();
    },
  });
  return (
    <FinishBoardDialog
      open
      place={place ?? translate('the chosen chat')}
      warnGuests={hasGuests && isConfidential(store)}
      busy={finishing.isPending}
      error={finishing.error}
      onFinish={(sendPdf, toGuests) => finishing.mutate({ sendPdf, toGuests })}
      onCancel={onClose}
    />
  );
}
