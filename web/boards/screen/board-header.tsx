/*
 * Draws the bar over a board, with its title, time, followers, people count and the actions that
 * fit this person and place. What it shows of the board is read from the store through selectors,
 * so the bar follows the live state. `useActions` describes the actions as plain data, and the
 * header lays out that one list as buttons or, on a phone layout and in calls, as a menu. Panels,
 * full screen, finishing and deleting are handed to the parent, while exports start here.
 */
import {
  ArrowLeft,
  Ellipsis,
  FileDown,
  Flag,
  ImageDown,
  Maximize,
  Minimize,
  Share,
  SlidersHorizontal,
  Trash2,
  UsersRound,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { useExport } from '../export/use-export.ts';
import { presentPeople } from '../people/person-name.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';
import { BoardTimer } from './board-timer.tsx';
import { useLeaveBoard } from './leave-board.ts';
import type { PanelName } from './side-panel.tsx';

type Props = {
  store: BoardStore;
  boardKey: string;
  publicMode: boolean;
  inCall: boolean;
  /**
   * Null when no panel is open.
   */
  panel: PanelName | null;
  /** Opens a panel, or closes it when it is open. */
  onPanel: (panel: PanelName) => void;
  fullScreen: { isFull: boolean; toggle: () => void };
  onFinish: () => void;
  onDelete: () => void;
};

export function BoardHeader(props: Props) {
  const { store, boardKey, publicMode, inCall, panel, onPanel } = props;
  const board = useBoardState(store, (state) => state.board);
  const isHost = useBoardState(store, (state) => state.me?.role === 'host');
  const followers = useBoardState(store, (state) => state.followersCount);
  // Selects the number and not the list: `presentPeople` returns a new array each time, while an
  // unchanged count compares as equal.
  const people = useBoardState(store, (state) => presentPeople(state.people).length);
  const isNarrow = usePhoneLayout();
  const leave = useLeaveBoard();
  // Ends when the board is finished, and with it the timer's host side; the chip with the minutes
  // goes by `isHost` alone.
  const isHosting = isHost && board !== null && !board.finished;
  // Never below zero: -2 shows as 0 minutes left. A missing value becomes 0 as well, but then the
  // chip is not drawn.
  const minutes = Math.max(0, board?.minutesLeft ?? 0);
  // Contains hooks, so it has to be called on each render, whichever layout shows the result.
  const actions = useActions(props);
  return (
    <header className={style.header}>
      {!publicMode && !inCall && (
        <Button variant="ghost" icon={<ArrowLeft className="icon-flip" />} onClick={leave}>
          <span className={style.long}>{translate('Back to Varno')}</span>
          <span className={style.short} aria-hidden="true">
            {translate('Varno')}
          </span>
        </Button>
      )}
      <h1 title={board?.title}>{board?.title}</h1>
      {isHost && !publicMode && board?.minutesLeft != null && (
        <span className={style.chip}>
          {minutes === 1 ? translate('1 minute left') : translate('{n} minutes left', { n: minutes })}
        </span>
      )}
      <BoardTimer store={store} boardKey={boardKey} isHost={isHosting} />
      {followers > 0 && (
        <span className={style.chip}>{translate('{n} following you', { n: followers })}</span>
      )}
      <Button
        variant="ghost"
        icon={<UsersRound />}
        aria-label={translate('People: {n}', { n: people })}
        title={translate('People: {n}', { n: people })}
        aria-pressed={panel === 'people'}
        onClick={() => onPanel('people')}
      >
        {people}
      </Button>
      {isNarrow || inCall ? <ActionMenu actions={actions} /> : actions.map(asButton)}
    </header>
  );
}

/** `isNamed`: a button says it in words where there is room. */
type Action = {
  /**
   * Serves as the React key in both layouts, so it must be unique within the list.
   */
  id: string;
  label: string;
  icon: ReactNode;
  does: () => void;
  /**
   * Matters to `asButton` alone, since the menu writes each label out.
   */
  isNamed?: boolean;
  /**
   * Left undefined, it keeps `aria-pressed` off the icon button, so that a plain action is not
   * announced as a toggle.
   */
  isPressed?: boolean;
  /**
   * Read by the menu alone.
   */
  isDanger?: boolean;
  /**
   * Heeded by the menu and by icon buttons, but not by a button with `isNamed`.
   */
  isDisabled?: boolean;
};

/** What the person can do with the board as a whole. */
function useActions({
  store,
  publicMode,
  inCall,
  panel,
  onPanel,
  fullScreen,
  onFinish,
  onDelete,
}: Props): Action[] {
  // Also false while the board is still null, so nothing that needs an open board is offered
  // before it has loaded.
  const isOpen = useBoardState(store, ({ board }) => board !== null && !board.finished);
  const isDraft = useBoardState(store, ({ board }) => board?.draft === true);
  // In public mode nobody counts as host here, whatever role the store gives, which takes away the
  // host's actions in one place.
  const isHost = useBoardState(store, ({ me }) => me?.role === 'host') && !publicMode;
  const { save, saving } = useExport(store);
  const isInApp = !publicMode && !inCall;
  // One export at a time: while either kind is being saved both are disabled, and the spinner
  // stands on the one under way.
  const isDisabled = saving !== undefined;
  const iconOf = (kind: 'png' | 'pdf', icon: ReactNode) => (saving === kind ? <Spinner /> : icon);
  // The order here is the order on screen, and an entry whose conditions fail is `false`. The host
  // of an open draft in the app, for example, gets host controls, picture, PDF, full screen and
  // delete, but neither share nor finish.
  const all: (Action | false)[] = [
    isHost &&
      isOpen &&
      !isDraft && {
        id: 'share',
        label: translate('Share'),
        icon: <Share />,
        does: () => onPanel('share'),
        isNamed: true,
      },
    isHost &&
      isOpen && {
        id: 'host',
        label: translate('Host controls'),
        icon: <SlidersHorizontal />,
        // Shown as pressed for any open panel other than the people one, so also while the share
        // panel is open.
        does: () => onPanel('host'),
        isPressed: panel !== null && panel !== 'people',
      },
    isInApp && {
      id: 'picture',
      label: translate('Save this page as a picture'),
      icon: iconOf('png', <ImageDown />),
      does: () => save('png'),
      isDisabled,
    },
    isInApp && {
      id: 'pdf',
      label: translate('Export PDF'),
      icon: iconOf('pdf', <FileDown />),
      does: () => save('pdf'),
      isDisabled,
    },
    isHost &&
      isInApp &&
      isOpen &&
      !isDraft && {
        id: 'finish',
        label: translate('Finish board'),
        icon: <Flag />,
        does: onFinish,
        isNamed: true,
      },
    !inCall && {
      id: 'full-screen',
      label: fullScreen.isFull ? translate('Leave full screen') : translate('Full screen'),
      icon: fullScreen.isFull ? <Minimize /> : <Maximize />,
      does: fullScreen.toggle,
    },
    isHost &&
      isInApp && {
        id: 'delete',
        label: translate('Delete board'),
        icon: <Trash2 />,
        does: onDelete,
        isDanger: true,
      },
  ];
  // Drops the entries that do not apply; the comparison also narrows the type to `Action`.
  return all.filter((action) => action !== false);
}

const asButton = ({ id, label, icon, does, isNamed, isPressed, isDisabled }: Action) =>
  isNamed ? (
    <Button key={id} variant="secondary" icon={icon} onClick={does}>
      {label}
    </Button>
  ) : (
    <IconButton
      key={id}
      label={label}
      icon={icon}
      aria-pressed={isPressed}
      disabled={isDisabled}
      onClick={does}
    />
  );

function ActionMenu({ actions }: { actions: readonly Action[] }) {
  // Happens in a call for whoever is not the host: the other actions are for hosts or for use
  // outside calls.
  if (actions.length === 0) return null;
  return (
    <Menu
      trigger={(attributes) => <IconButton label={translate('More')} icon={<Ellipsis />} {...attributes} />}
      items={(close) =>
        actions.map(({ id, label, icon, does, isDanger, isDisabled }) => (
          <button
            key={id}
            type="button"
            role="menuitem"
            disabled={isDisabled}
            data-danger={isDanger || undefined}
            onClick={() => {
              // Closed first, so that the menu does not stay open over what the action brings up.
              close();
              does();
            }}
          >
            {icon}
            {label}
          </button>
        ))
      }
    />
  );
}
