/*
 * Turns the board's state into one sentence about its ending and puts beside it what can be done:
 * open the message, send the PDF or leave. `endingText` settles the words and also whether there
 * is a banner at all, null meaning none. The buttons need a finished board, so the countdown comes
 * without them.
 */
import { Link } from 'react-router';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useLeaveBoard } from '../screen/leave-board.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './ending.module.css';

/** Only hosts who are signed in have it. */
const SendPdf = onDemand(async () => (await import('./send-pdf.tsx')).SendPdf);

type Props = {
  store: BoardStore;
  boardId: string;
  /** What one can do about it: nothing on a screen on the wall, and for visitors. */
  withButtons: boolean;
  inCall?: boolean;
};

/** That the board is over, or will soon be, and what becomes of its PDF. */
export function FinishedBanner({ store, boardId, withButtons, inCall = false }: Props) {
  const words = useBoardState(store, endingText);
  const finished = useBoardState(store, ({ board }) => board?.finished ?? null);
  const place = useBoardState(store, ({ board }) => board?.finishTo ?? null);
  const isHost = useBoardState(store, ({ me }) => me?.role === 'host');
  const leave = useLeaveBoard();
  // This return has to stay below the hooks, which must run in the same order on every render.
  if (!words) return null;
  // True if no PDF was asked for, or if one was and met a problem. One that is wanted and has no
  // problem is still on its way: `pdfPosted` false, `pdfWanted` true and `pdfProblem` null give
  // false, so no button offers to send it a second time.
  const isUnsent = finished && !finished.pdfPosted && (!finished.pdfWanted || finished.pdfProblem !== null);
  return (
    <div role="status" className={style.banner}>
      <p>
        {words}{' '}
        {withButtons && finished?.pdfPosted && place && (
          <Link to={`/app/chat/${place.conversationId}`} className={text.link}>
            {translate('Open the message')}
          </Link>
        )}
      </p>
      {withButtons && finished && (
        <div className={style.buttons}>
          {isHost && isUnsent && <SendPdf store={store} boardId={boardId} />}
          {!inCall && (
            <Button variant="secondary" size="sm" onClick={leave}>
              {translate('Back to Varno')}
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

function endingText({ board }: BoardStoreState): string | null {
  if (!board) return null;
  const { finished, finishTo, minutesLeft } = board;
  const place = finishTo?.name ?? translate('the chosen chat');
  if (!finished) {
    // The countdown shows from five minutes on: 6 gives no banner, 5 gives one. Null, where no
    // time is counted, gives none either.
    if (minutesLeft === null || minutesLeft > 5) return null;
    // A count that has run below zero reads as 0 until the board is marked as finished.
    const n = Math.max(0, minutesLeft);
    return n === 1
      ? translate('This board finishes in 1 minute. The PDF goes to {place}.', { place })
      : translate('This board finishes in {n} minutes. The PDF goes to {place}.', { n, place });
  }
  // The order matters: a posted PDF settles the matter, whatever else is recorded, and problems
  // only count for a PDF that was wanted.
  if (finished.pdfPosted) return translate('This board has finished. The PDF is in {place}.', { place });
  if (!finished.pdfWanted) return translate('This board has finished. No PDF was sent.');
  if (finished.pdfProblem === 'no_room') {
    return translate('This board has finished. The PDF was not sent: there is no room in your storage.');
  }
  if (finished.pdfProblem === 'no_place') {
    return translate('This board has finished. The PDF was not sent: pick where it goes.');
  }
  // Left for a wanted PDF with no problem so far, and for any problem other than the two above.
  return translate('This board has finished. The PDF will be posted in {place}.', { place });
}
