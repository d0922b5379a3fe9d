/*
 * Follows the state of one board store and shows one of four things: a notice that the board is
 * gone, a notice that it could not be opened, the wall view, or the board with its header, desk
 * and side panel. The two endings are checked first and so replace whatever stood there. The open
 * board keeps the panel choice, the dialogs and full screen to itself, while the board's contents
 * stay in the store that it passes down. Two hooks beside it start following a named person or, in
 * a call without one, show where the presenter looks.
 */
import { Minimize } from 'lucide-react';
import { type FocusEvent, type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { LeftWords } from '#web/foundation/compose/left-words.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { takeLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { ToastHost } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { DeleteBoardDialog } from '../list/delete-board-dialog.tsx';
import { presentPeople } from '../people/person-name.ts';
import type { BoardStore } from '../store/board-store.ts';
import { waitingWords } from '../store/content.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { useLeavingTv } from '../tv/leaving-tv.ts';
import { BackToBoards } from './back-to-boards.tsx';
import { BoardHeader } from './board-header.tsx';
import style from './board-screen.module.css';
import { Desk } from './desk.tsx';
import { useFullScreen } from './full-screen.ts';
import { FullScreenTip } from './full-screen-tip.tsx';
import { useLeaveBoard } from './leave-board.ts';
import { type PanelName, SidePanel } from './side-panel.tsx';

type Props = {
  store: BoardStore;
  boardKey: string;
  boardId: string;
  publicMode: boolean;
  tvMode: boolean;
  inCall: boolean;
  followPerson: string | undefined;
};

/** Only hosts finish boards. */
const FinishBoard = onDemand(async () => (await import('../ending/finish-board.tsx')).FinishBoard);
const TvBoard = onDemand(async () => (await import('../tv/tv-board.tsx')).TvBoard);

/** A screen on a wall shows so long that its board is gone; one that does not open may still do so. */
const TV_GONE_MS = 10_000;
const TV_WAITING_MS = 60_000;

export function BoardScreen(props: Props) {
  const { store, boardKey, boardId, publicMode, tvMode } = props;
  const status = useBoardState(store, (state) => state.status);
  const title = useBoardState(store, ({ board }) => board?.title);
  const boardDeleted = useBoardState(store, (state) => state.boardDeleted);
  const error = useBoardState(store, (state) => state.error);
  const left = useBoardState(store, (state) =>
    // What somebody was just writing comes once its box has gone.
    state.status === 'removed' ? [state.leftWords, waitingWords(state)].filter(Boolean).join('\n\n') : '',
  );
  useDocumentTitle(title ?? translate('Lumra'));
  // An error closes the board just while no title has come. Once there is one, the board stays on
  // the screen through an error.
  const isClosed = status === 'error' && title === undefined;
  // The condition goes in as an argument because hooks must run in the same order at each render,
  // and the returns below would skip a later call.
  useLeavingTv(tvMode && (status === 'removed' || isClosed), isClosed ? TV_WAITING_MS : TV_GONE_MS);

  if (status === 'removed') {
    const title = boardDeleted
      ? translate('This board was deleted')
      : translate('You are no longer on this board');
    const text = boardDeleted
      ? translate('The host deleted the board.')
      : translate('The host took you off the board.');
    return (
      <Instead title={title} text={text} hasBack={!publicMode}>
        <LeftWords text={left} />
      </Instead>
    );
  }
  if (isClosed) {
    const title = translate('This board could not be opened');
    return <Instead title={title} text={error ?? ''} hasBack={!publicMode} />;
  }
  if (tvMode) return <TvBoard store={store} boardKey={boardKey} boardId={boardId} />;
  return <OpenBoard {...props} />;
}

type InsteadProps = { title: string; text: string; hasBack: boolean; children?: ReactNode };

/**
 * The negative tabIndex lets a script put the focus on the heading, while the Tab key passes it
 * by.
 */
function Instead({ title, text, hasBack, children }: InsteadProps) {
  return (
    <div className={style.instead} role="alert">
      <h1 ref={takeLostFocus} tabIndex={-1}>
        {title}
      </h1>
      <p>{text}</p>
      {children}
      {hasBack && <BackToBoards />}
    </div>
  );
}

function OpenBoard({ store, boardKey, boardId, publicMode, inCall, followPerson }: Props) {
  const screen = useRef<HTMLElement>(null);
  const navigate = useNavigate();
  const leave = useLeaveBoard();
  const fullScreen = useFullScreen(screen);
  // Full screen has two forms. In the browser's own, the header and the panel stay; in the one
  // that the page draws itself (`own`), both go, and a button over the desk leads back.
  const { isFull, own } = fullScreen;
  const isFinished = useBoardState(store, ({ board }) => Boolean(board?.finished));
  // Whoever looks at what the assistant laid out wants to see that first.
  const hasSibbo = useBoardState(
    store,
    ({ board, people }) => board?.fromChat === true || people.some(({ kind }) => kind === 'sibbo'),
  );
  // Undefined means that nobody has chosen yet, so the preset holds; null means that the panel was
  // closed by hand. Merging the two would open the people panel again after each closing.
  const [chosen, setChosen] = useState<PanelName | null>();
  const [isDeleting, setIsDeleting] = useState(false);
  const [isFinishing, setFinishing] = useState(false);
  useFollowing(store, followPerson);
  useLeading(store, inCall && followPerson === undefined);
  // Worked out at each render, so it can still change until somebody chooses: on a wide screen the
  // people panel is there at first, and goes when a person of the kind 'sibbo' joins.
  const preset = publicMode || inCall || isPhoneLayout() || hasSibbo ? null : 'people';
  const panel = chosen === undefined ? preset : chosen;
  const askToDelete = () => setIsDeleting(true);
  return (
    <section
      ref={screen}
      tabIndex={-1}
      onFocus={passOnFocus}
      className={classes(style.screen, isFull && own && style.full)}
      onContextMenu={keepMenuForTexts}
    >
      {!(isFull && own) && (
        <BoardHeader
          {...{ store, boardKey, publicMode, inCall, panel, fullScreen }}
          onPanel={(name) => setChosen(isSamePanel(name, panel) ? null : name)}
          onFinish={() => setFinishing(true)}
          onDelete={askToDelete}
        />
      )}
      <div className={style.body}>
        <Desk {...{ store, boardKey, boardId, publicMode, inCall }}>
          {!isFull && !inCall && !hasSibbo && <FullScreenTip onFullScreen={fullScreen.toggle} />}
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
            onClose={() => setChosen(null)}
            onDelete={inCall ? undefined : askToDelete}
          />
        )}
      </div>
      {isFinishing && (
        <FinishBoard store={store} boardId={boardId} onClose={() => setFinishing(false)} onFinished={leave} />
      )}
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

/** Whoever closes something over the board or beside it goes on at the board. */
function passOnFocus({ target, currentTarget }: FocusEvent<HTMLElement>): void {
  // In React, focus events bubble, so this also runs for buttons and fields inside. Without the
  // check, each of them would lose the focus to the board at once.
  if (target !== currentTarget) return;
  currentTarget.querySelector<HTMLElement>('.board-stage')?.focus({ preventScroll: true });
}

/** Once for each person: whoever stops following them by hand is not brought back. */
function useFollowing(store: BoardStore, personId: string | undefined): void {
  // One's own id counts as not there, so nobody follows themselves.
  const isThere = useBoardState(
    store,
    ({ people, me }) => personId !== me?.personId && people.some(({ id }) => id === personId),
  );
  // Keeps the id that was followed last. When that person goes and comes back, `isThere` turns
  // false and true again, but the ids still match and nothing happens. Another id starts following
  // anew.
  const followed = useRef<string>(undefined);
  useEffect(() => {
    if (!personId || !isThere || followed.current === personId) return;
    followed.current = personId;
    store.setOnlyTheirs(false);
    store.follow(personId);
  }, [store, personId, isThere]);
}

/** Whoever comes to the board later sees at once where its presenter looks. */
function useLeading(store: BoardStore, isLeading: boolean): void {
  // The number is a dependency of the effect below, so a change runs it again: from 1 to 2 people
  // the view is shown, from 2 to 3 once more, and from 2 to 1 it is not.
  const present = useBoardState(store, ({ people }) => presentPeople(people).length);
  useEffect(() => {
    if (isLeading && present > 1) store.showOwnView();
  }, [store, isLeading, present]);
}

/**
 * All panels but 'people' count as one here. Choosing any of them while another of them is open
 * therefore closes the side panel, while going between 'people' and the rest switches it. With
 * nothing open, no name matches, so the chosen panel opens.
 */
const isSamePanel = (one: PanelName, other: PanelName | null) =>
  other !== null && (one === 'people') === (other === 'people');

/** Over the board, a long press means something else. */
function keepMenuForTexts(event: MouseEvent): void {
  const { target } = event;
  // The press may land on something inside a link or an editable text, so the elements around it
  // are searched too.
  const isText = target instanceof Element && target.closest('input, textarea, a[href], [contenteditable]');
  if (!isText) event.preventDefault();
}
