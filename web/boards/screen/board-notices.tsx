import { useEffect } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';

const STOPPED_MS = 4000;

/** What the person has to know right now, over the top of the board. */
export function BoardNotices({ store }: { store: BoardStore }) {
  const error = useBoardState(store, (state) => state.error);
  const stopped = useBoardState(store, stoppedText);
  const held = useBoardState(store, heldText);
  const connection = useBoardState(store, connectionText);
  const finished = useBoardState(store, finishedText);
  useEffect(() => {
    if (!stopped) return undefined;
    const timer = setTimeout(store.clearStoppedFollowing, STOPPED_MS);
    return () => clearTimeout(timer);
  }, [stopped, store]);
  return (
    <div className={style.notices}>
      {[finished, stopped, held, connection].map(
        (text) =>
          text && (
            <p key={text} role="status">
              {text}
            </p>
          ),
      )}
      {error && (
        <Notice kind="error">
          {error}
          <Button variant="ghost" size="sm" onClick={store.clearError}>
            {translate('Dismiss')}
          </Button>
        </Notice>
      )}
    </div>
  );
}

function stoppedText({ stoppedFollowing, people }: BoardStoreState): string | null {
  const person = people.find(({ id }) => id === stoppedFollowing);
  return person
    ? translate('Stopped following {name}', { name: person.name || translate('this person') })
    : null;
}

function heldText({ board, me }: BoardStoreState): string | null {
  if (!board || board.finished || me?.role === 'host') return null;
  if (board.frozen) return translate('The host has paused editing');
  return board.locked ? translate('The board is locked') : null;
}

function connectionText({ status, saving }: BoardStoreState): string | null {
  if (status === 'reconnecting') return translate('Reconnecting...');
  if (saving !== 'retrying') return null;
  return translate('Saving... your work is kept and goes up when the connection is back.');
}

function finishedText({ board }: BoardStoreState): string | null {
  if (!board) return null;
  const { finished, finishTo, minutesLeft } = board;
  const place = finishTo?.name ?? translate('the chosen chat');
  if (!finished) {
    if (minutesLeft === null || minutesLeft > 5) return null;
    const n = Math.max(0, minutesLeft);
    return translate('This board finishes in {n} minutes. The PDF goes to {place}.', { n, place });
  }
  if (finished.pdfPosted) return translate('This board has finished. The PDF is in {place}.', { place });
  if (!finished.pdfWanted) return translate('This board has finished. No PDF was sent.');
  if (finished.pdfProblem === 'no_room') {
    return translate('This board has finished. The PDF was not sent: there is no room in your storage.');
  }
  if (finished.pdfProblem === 'no_place') {
    return translate('This board has finished. The PDF was not sent: pick where it goes.');
  }
  return translate('This board has finished. The PDF will be posted in {place}.', { place });
}
