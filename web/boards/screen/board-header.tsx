import { useMutation } from '@tanstack/react-query';
import { ArrowLeft, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { deleteBoard } from '../queries.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';

type Props = { store: BoardStore; boardId: string; publicMode: boolean };

export function BoardHeader({ store, boardId, publicMode }: Props) {
  const board = useBoardState(store, (state) => state.board);
  const isHost = useBoardState(store, (state) => state.me?.role === 'host');
  const followers = useBoardState(store, (state) => state.followersCount);
  const [isDeleting, setIsDeleting] = useState(false);
  const leave = useLeaveBoard();
  const minutes = Math.max(0, board?.minutesLeft ?? 0);
  return (
    <header className={style.header}>
      {!publicMode && (
        <Button variant="ghost" icon={<ArrowLeft className="icon-flip" />} onClick={leave}>
          <span className={style.long}>{translate('Back to Varno')}</span>
          <span className={style.short} aria-hidden="true">
            {translate('Varno')}
          </span>
        </Button>
      )}
      <h1>{board?.title}</h1>
      {isHost && !publicMode && board?.minutesLeft != null && (
        <span className={style.chip}>
          {minutes === 1 ? translate('1 minute left') : translate('{n} minutes left', { n: minutes })}
        </span>
      )}
      {followers > 0 && (
        <span className={style.chip}>{translate('{n} following you', { n: followers })}</span>
      )}
      {isHost && !publicMode && (
        <IconButton label={translate('Delete board')} icon={<Trash2 />} onClick={() => setIsDeleting(true)} />
      )}
      <DeleteBoardDialog
        open={isDeleting}
        boardId={boardId}
        isFinished={Boolean(board?.finished)}
        onClose={() => setIsDeleting(false)}
      />
    </header>
  );
}

/** Back to where one came from, or to the boards. */
function useLeaveBoard(): () => void {
  const navigate = useNavigate();
  return () => {
    const { idx = 0 } = (window.history.state ?? {}) as { idx?: number };
    if (idx > 0) void navigate(-1);
    else void navigate('/app/lumra', { replace: true });
  };
}

function DeleteBoardDialog({
  open,
  boardId,
  isFinished,
  onClose,
}: {
  open: boolean;
  boardId: string;
  isFinished: boolean;
  onClose: () => void;
}) {
  const navigate = useNavigate();
  const deletion = useMutation({
    mutationFn: () => deleteBoard(boardId),
    onSuccess: () => {
      onClose();
      void navigate('/app/lumra');
    },
  });
  const close = () => {
    onClose();
    deletion.reset();
  };
  return (
    <ConfirmDialog
      open={open}
      danger
      title={translate('Delete this board?')}
      text={
        <>
          <p>
            {translate(
              'The board and its pictures and files are deleted for good. A PDF already sent to a chat stays there.',
            )}
          </p>
          {!isFinished && <p>{translate('Everyone on the board is taken off it.')}</p>}
          <ErrorNotice error={deletion.error} />
        </>
      }
      confirmLabel={translate('Delete board')}
      busy={deletion.isPending}
      onConfirm={() => deletion.mutate()}
      onCancel={close}
    />
  );
}
