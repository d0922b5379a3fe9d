/*
 * Sends the PDF of a finished board to the chat that the board names or, where that one is lost,
 * to one picked here. The destination also decides whether the warning about guests comes first.
 * Once sent, the store loads the board again, so that what reads from it can show the outcome.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { type SummaryPlace, SummaryPlacePicker } from '#web/assistant/public/summary-place-picker.tsx';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { BoardError } from '../people/board-error.tsx';
import { sendBoardPdf } from '../queries.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { isConfidential } from './confidential.ts';
import style from './ending.module.css';
import { GuestsWarning } from './finish-board-dialog.tsx';

/** For the hosts of a finished board whose PDF has gone nowhere. Where its chat is gone they pick another one. */
export function SendPdf({ store, boardId }: { store: BoardStore; boardId: string }) {
  const id = useId();
  const board = useBoardState(store, (state) => state.board);
  const { data: side } = useChatSidebar();
  const [chosen, setChosen] = useState<SummaryPlace>(null);
  // Also settles where a failed send is told: inside the warning while that is open, otherwise
  // below the button.
  const [isWarning, setWarning] = useState(false);
  const sending = useMutation({
    // With nothing picked, the spread of null adds no `conversationId`, and the request names no
    // chat.
    mutationFn: (toGuests: boolean) =>
      sendBoardPdf(boardId, { toGuests, ...(chosen && { conversationId: chosen.id }) }),
    onSuccess: () => {
      setWarning(false);
      // Not waited for: the sending counts as done before the board has loaded again.
      void store.load();
    },
  });
  const known = [...(side?.channels ?? []), ...(side?.direct ?? [])];
  const other = known.find((conversation) => conversation.id === chosen?.id);
  // A picked chat goes by its own number of guests, so 2 there means a warning even if the board's
  // flag is false. The flag only counts while no picked chat is known.
  const hasGuests = other ? other.guests > 0 : board?.finishToHasGuests === true;
  // The board may still name a chat when the problem is `no_place`, so the problem is looked at as
  // well as the name.
  const isLost = board?.finished?.pdfProblem === 'no_place' || !board?.finishTo;
  // Has no name while the old chat is lost and no other is picked, which keeps the button away
  // until there is somewhere to send to.
  const place = other ? conversationTitle(other) : !isLost && board?.finishTo?.name;
  // Sends false where no warning was due. True comes only from the warning's own button, after the
  // person was asked.
  const send = () => (hasGuests && isConfidential(store) ? setWarning(true) : sending.mutate(false));
  return (
    <div className={style.send}>
      {isLost && (
        <SummaryPlacePicker
          value={chosen}
          onChange={setChosen}
          label={translate('Where the PDF goes')}
          none={translate('Choose a chat')}
        />
      )}
      {place && (
        <Button size="sm" busy={sending.isPending} onClick={send}>
          {translate('Send the PDF to {place}', { place })}
        </Button>
      )}
      {!isWarning && <BoardError error={sending.error} />}
      <Modal open={isWarning} onDismiss={() => setWarning(false)} labelledBy={id} className={dialogs.confirm}>
        <GuestsWarning
          id={id}
          place={place || ''}
          busy={sending.isPending}
          error={sending.error}
          onSend={() => sending.mutate(true)}
          onBack={() => setWarning(false)}
        />
      </Modal>
    </div>
  );
}
