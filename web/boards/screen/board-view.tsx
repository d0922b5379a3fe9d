import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { markPage } from '#web/foundation/look/mark-page.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { type BoardStore, createBoardStore } from '../store/board-store.ts';
import { connectBoardStream } from '../store/board-stream.ts';
import style from './board-screen.module.css';
import { BoardScreen } from './board-screen.tsx';
import { usePageZoomLock } from './page-zoom.ts';

type Props = {
  /** Opens the board's own requests. */
  boardKey: string;
  boardId: string;
  /** Somebody who came by link or code. */
  publicMode?: boolean;
  /** A screen on a wall, which nobody touches. */
  tvMode?: boolean;
  /** Shown in a call, which has buttons of its own. */
  inCall?: boolean;
  /** Whom to follow at once: their id on the board. */
  followPerson?: string | undefined;
  /** The key opened the board once, and does not any more. */
  onGone?: () => void;
};

/** One board, from the moment it is opened until it is left. */
export function BoardView({
  boardKey,
  boardId,
  publicMode = false,
  tvMode = false,
  inCall = false,
  followPerson,
  onGone,
}: Props) {
  const [store, setStore] = useState<BoardStore | null>(null);
  usePageZoomLock();
  useLayoutEffect(() => markPage('drawing'), []);
  const open = useEffectEvent(async (made: BoardStore) => {
    if (!(await made.load())) onGone?.();
  });
  useEffect(() => {
    const made = createBoardStore(boardKey);
    setStore(made);
    void open(made);
    const stream = connectBoardStream(made, boardKey);
    return () => {
      stream.close();
      made.destroy();
      setStore(null);
    };
  }, [boardKey]);
  if (!store) {
    return (
      <div className={style.instead}>
        <Loading label={translate('Opening the board...')} />
      </div>
    );
  }
  return <BoardScreen {...{ store, boardKey, boardId, publicMode, tvMode, inCall, followPerson }} />;
}
