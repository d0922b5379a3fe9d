/*
 * Switches a television between two states held in one variable: without a board it shows the
 * pairing screen, which hands over a board, and with one it shows that board. Leaving sets the
 * variable back to null. The wrapper's name is read once and marks the root element.
 */
import { useEffect, useState } from 'react';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { PairingScreen, type ShownBoard } from './pairing-screen.tsx';
import style from './tv.module.css';
import { detectTvShell, keepTvAwake, pushTvBackHandler, registerTvKeys } from './tv-shell.ts';

const Opening = () => <Loading label={translate('Opening the board...')} />;
const BoardView = onDemand(async () => (await import('../screen/board-view.tsx')).BoardView, <Opening />);

/** A screen on a wall: it shows a code, and then the board that somebody puts there. */
export function TvPage() {
  useLanguage();
  const [shell] = useState(detectTvShell);
  const [board, setBoard] = useState<ShownBoard | null>(null);
  useDocumentTitle(translate('Lumra on a TV'));
  useEffect(() => {
    if (shell) {
      document.documentElement.dataset.tvShell = shell;
      registerTvKeys();
    }
    // The board's own code comes while the code is read.
    void BoardView.preload().catch(() => {});
    return keepTvAwake();
  }, [shell]);
  useEffect(() => {
    if (!board) return undefined;
    // Serves both the window event and the wrapper's back button. True tells the back handlers
    // that the press was used, so older ones are not asked.
    const leave = () => {
      setBoard(null);
      return true;
    };
    window.addEventListener('lumra-tv-leave', leave);
    const forget = pushTvBackHandler(leave);
    // Without this the handler would stay in the shared list and swallow back presses on the
    // pairing screen.
    return () => {
      window.removeEventListener('lumra-tv-leave', leave);
      forget();
    };
  }, [board]);
  if (!board) return <PairingScreen shell={shell} onBoard={setBoard} />;
  return (
    <main className={style.board}>
      <BoardView key={board.key} boardKey={board.key} boardId={board.boardId} publicMode tvMode />
    </main>
  );
}
