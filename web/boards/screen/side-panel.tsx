/*
 * Shows the panel beside a board with a tab for its people and, for hosts, one for the controls.
 * The parent holds which panel is wanted and gets each choice through `onPanel`; what is really
 * shown is worked out anew on each render from that wish and the reader's role.
 */
import { X } from 'lucide-react';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { BoardPeoplePanel } from '../people/people-panel.tsx';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './side-panel.module.css';

/** Visitors never see them. */
const BoardHostControls = onDemand(
  async () => (await import('../people/host-controls.tsx')).BoardHostControls,
);

/** `share`: the host's panel, from where it tells how people come to the board. */
export type PanelName = 'people' | 'host' | 'share';

type Props = {
  store: BoardStore;
  boardKey: string;
  boardId: string;
  publicMode: boolean;
  panel: PanelName;
  onPanel: (panel: PanelName) => void;
  onClose: () => void;
  /** Missing where the board is not deleted from. */
  onDelete: (() => void) | undefined;
};

/** Beside the board, or over it on a phone. */
export function SidePanel({
  store,
  boardKey,
  boardId,
  publicMode,
  panel,
  onPanel,
  onClose,
  onDelete,
}: Props) {
  // A finished board has no host in this sense, whatever the role says.
  const isHosting = useBoardState(store, ({ me, board }) => me?.role === 'host' && !board?.finished);
  // In public mode even a host gets no controls, though the people panel is still told
  // `isHosting`.
  const isHost = isHosting && !publicMode;
  // Both `host` and `share` end at the controls. When hosting ends, the people are shown while
  // `panel` keeps its value, so the controls return if hosting does.
  const shown = isHost && panel !== 'people' ? 'host' : 'people';
  const name = { people: translate('People'), host: translate('Host controls') };
  return (
    <aside tabIndex={-1} className={style.panel} aria-label={name[shown]}>
      <header>
        <Tabs
          label={translate('Side panel')}
          value={shown}
          onChange={onPanel}
          tabs={[
            { value: 'people', label: name.people },
            ...(isHost ? [{ value: 'host' as const, label: name.host }] : []),
          ]}
        />
        <IconButton label={translate('Close')} icon={<X />} onClick={onClose} />
      </header>
      <div id={`panel-${shown}`} role="tabpanel" aria-labelledby={`tab-${shown}`} className={style.body}>
        {shown === 'host' ? (
          <BoardHostControls {...{ store, boardKey, boardId, onDelete }} isSharing={panel === 'share'} />
        ) : (
          <BoardPeoplePanel store={store} boardKey={boardKey} isHost={isHosting} />
        )}
      </div>
    </aside>
  );
}
