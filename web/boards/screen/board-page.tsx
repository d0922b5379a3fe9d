/*
 * Asks for the board named in the address and hands its key and board id to the view; until there
 * is data, a loading label stands there, or the error with a way back.
 */
import { useParams } from 'react-router';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useBoardOpen } from '../queries.ts';
import { BackToBoards } from './back-to-boards.tsx';
import style from './board-screen.module.css';
import { BoardView } from './board-view.tsx';

/** A board in the app. */
export function BoardPage() {
  const { id = '' } = useParams();
  const { data: opened, error } = useBoardOpen(id);
  // Data is looked at before the error, so a board that has both stays on the screen. A new key
  // mounts a new view.
  if (opened) return <BoardView key={opened.key} boardKey={opened.key} boardId={opened.boardId} />;
  return (
    <div className={style.instead}>
      {error ? <ErrorNotice error={error} /> : <Loading label={translate('Opening the board...')} />}
      {error && <BackToBoards />}
    </div>
  );
}
