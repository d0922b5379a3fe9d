import {
  ArrowLeft,
  Ellipsis,
  Maximize,
  Minimize,
  Share,
  SlidersHorizontal,
  Trash2,
  UsersRound,
} from 'lucide-react';
import { useNavigate } from 'react-router';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { presentPeople } from '../people/person-name.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';
import { BoardTimer } from './board-timer.tsx';
import type { PanelName } from './side-panel.tsx';

type Props = {
  store: BoardStore;
  boardKey: string;
  publicMode: boolean;
  panel: PanelName | null;
  /** Opens a panel, or closes it when it is open. */
  onPanel: (panel: PanelName) => void;
  fullScreen: { isFull: boolean; toggle: () => void };
  onDelete: () => void;
};

export function BoardHeader({ store, boardKey, publicMode, panel, onPanel, fullScreen, onDelete }: Props) {
  const board = useBoardState(store, (state) => state.board);
  const isHost = useBoardState(store, (state) => state.me?.role === 'host');
  const followers = useBoardState(store, (state) => state.followersCount);
  const people = useBoardState(store, (state) => presentPeople(state.people).length);
  const isNarrow = usePhoneLayout();
  const leave = useLeaveBoard();
  const isHosting = isHost && board !== null && !board.finished;
  const minutes = Math.max(0, board?.minutesLeft ?? 0);
  const toggleHost = () => onPanel('host');
  const toggleSharing = () => onPanel('share');
  const screenLabel = fullScreen.isFull ? translate('Leave full screen') : translate('Full screen');
  const screenIcon = fullScreen.isFull ? <Minimize /> : <Maximize />;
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
      {isNarrow ? (
        <Menu
          trigger={(attributes) => (
            <IconButton label={translate('More')} icon={<Ellipsis />} {...attributes} />
          )}
          items={(close) => {
            const item = (label: string, icon: typeof screenIcon, does: () => void, isDanger = false) => (
              <button
                type="button"
                role="menuitem"
                data-danger={isDanger || undefined}
                onClick={() => {
                  close();
                  does();
                }}
              >
                {icon}
                {label}
              </button>
            );
            return (
              <>
                {isHosting && !publicMode && (
                  <>
                    {!board.draft && item(translate('Share'), <Share />, toggleSharing)}
                    {item(translate('Host controls'), <SlidersHorizontal />, toggleHost)}
                  </>
                )}
                {item(screenLabel, screenIcon, fullScreen.toggle)}
                {isHost && !publicMode && item(translate('Delete board'), <Trash2 />, onDelete, true)}
              </>
            );
          }}
        />
      ) : (
        <>
          {isHosting && !publicMode && (
            <>
              {!board.draft && (
                <Button variant="secondary" icon={<Share />} onClick={toggleSharing}>
                  {translate('Share')}
                </Button>
              )}
              <IconButton
                label={translate('Host controls')}
                icon={<SlidersHorizontal />}
                aria-pressed={panel !== null && panel !== 'people'}
                onClick={toggleHost}
              />
            </>
          )}
          {isHost && !publicMode && (
            <IconButton label={translate('Delete board')} icon={<Trash2 />} onClick={onDelete} />
          )}
          <IconButton label={screenLabel} icon={screenIcon} onClick={fullScreen.toggle} />
        </>
      )}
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
