import { Minimize } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { ToastHost } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { DeleteBoardDialog } from '../list/delete-board-dialog.tsx';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BackToBoards } from './back-to-boards.tsx';
import { BoardHeader } from './board-header.tsx';
import style from './board-screen.module.css';
import { Desk } from './desk.tsx';
import { useFullScreen } from './full-screen.ts';
import { FullScreenTip } from './full-screen-tip.tsx';
import { type PanelName, SidePanel } from './side-panel.tsx';

type Props = { store: BoardStore; boardKey: string; boardId: string; publicMode: boolean };

export function BoardScreen(props: Props) {
  const { store, publicMode } = props;
  const status = useBoardState(store, (state) => state.status);
  const title = useBoardState(store, ({ board }) => board?.title);
  const boardDeleted = useBoardState(store, (state) => state.boardDeleted);
  const error = useBoardState(store, (state) => state.error);
  useDocumentTitle(title ?? translate('Lumra'));

  if (status === 'removed') {
    const title = boardDeleted
      ? translate('This board was deleted')
      : translate('You are no longer on this board');
    const text = boardDeleted
      ? translate('The host deleted the board.')
      : translate('The host took you off the board.');
    return <Instead title={title} text={text} hasBack={!publicMode} />;
  }
  if (status === 'error' && title === undefined) {
    const title = translate('This board could not be opened');
    return <Instead title={title} text={error ?? ''} hasBack={!publicMode} />;
  }
  return <OpenBoard {...props} />;
}

function Instead({ title, text, hasBack }: { title: string; text: string; hasBack: boolean }) {
  return (
    <div className={style.instead} role="alert">
      <h1>{title}</h1>
      <p>{text}</p>
      {hasBack && <BackToBoards />}
    </div>
  );
}

function OpenBoard({ store, boardKey, boardId, publicMode }: Props) {
  const screen = useRef<HTMLElement>(null);
  const navigate = useNavigate();
  const fullScreen = useFullScreen(screen);
  const { isFull, own } = fullScreen;
  const isFinished = useBoardState(store, ({ board }) => Boolean(board?.finished));
  // Whoever looks at what the assistant laid out wants to see that first.
  const hasSibbo = useBoardState(store, ({ people }) => people.some(({ kind }) => kind === 'sibbo'));
  const [chosen, setChosen] = useState<PanelName | null>();
  const [isDeleting, setIsDeleting] = useState(false);
  const preset = publicMode || isPhoneLayout() || hasSibbo ? null : 'people';
  const panel = chosen === undefined ? preset : chosen;
  const askToDelete = () => setIsDeleting(true);
  return (
    <section
      ref={screen}
      className={classes(style.screen, isFull && own && style.full)}
      onContextMenu={keepMenuForTexts}
    >
      {!(isFull && own) && (
        <BoardHeader
          {...{ store, boardKey, publicMode, panel, fullScreen }}
          onPanel={(name) => setChosen(isSamePanel(name, panel) ? null : name)}
          onDelete={askToDelete}
        />
      )}
      <div className={style.body}>
        <Desk store={store} boardKey={boardKey} boardId={boardId} publicMode={publicMode}>
          {!isFull && !hasSibbo && <FullScreenTip onFullScreen={fullScreen.toggle} />}
          {isFull && own && (
            <Button
              variant="secondary"
              className={style.leaveFull}
              icon={<Minimize />}
              onClick={fullScreen.toggle}
            >
              {translate('Leave full screen')}
            </Button>
          )}
        </Desk>
        {panel && !(isFull && own) && (
          <SidePanel
            {...{ store, boardKey, boardId, publicMode, panel }}
            onPanel={setChosen}
            onClose={() => {
              setChosen(null);
              // The board's keys work at once.
              screen.current?.querySelector<HTMLElement>('.board-stage')?.focus({ preventScroll: true });
            }}
            onDelete={askToDelete}
          />
        )}
      </div>
      <DeleteBoardDialog
        board={isDeleting ? { id: boardId, isFinished } : null}
        onClose={() => setIsDeleting(false)}
        onDeleted={() => void navigate('/app/lumra')}
      />
      {/* The browser shows nothing of the page around it then. */}
      {isFull && <ToastHost />}
    </section>
  );
}

const isSamePanel = (one: PanelName, other: PanelName | null) =>
  other !== null && (one === 'people') === (other === 'people');

/** Over the board, a long press means something else. */
function keepMenuForTexts(event: MouseEvent): void {
  const { target } = event;
  const isText = target instanceof Element && target.closest('input, textarea, a[href], [contenteditable]');
  if (!isText) event.preventDefault();
}
