import { Trash2 } from 'lucide-react';
import { useMemo } from 'react';
import { itemBounds, union } from '#shared/boards/item-geometry.ts';
import { type BoardRights, mayChangeItem } from '#shared/boards/rights.ts';
import { boardToScreen } from '#shared/boards/view.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { stageSize, TOOLS_HEIGHT } from '../canvas/stage-size.ts';
import { deleteOps } from '../gestures/many-items.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';
import { selectedNote } from './selected-note.ts';

/** Deletes what is selected. It stands beside it, so that it is there for those without a keyboard. */
export function SelectionButton({ store, rights }: { store: BoardStore; rights: BoardRights }) {
  const selection = useBoardState(store, (state) => state.selection);
  const items = useBoardState(store, (state) => state.items);
  const pageId = useBoardState(store, (state) => state.pageId);
  const me = useBoardState(store, (state) => state.me);
  const isOpen = useBoardState(store, ({ board }) => board !== null && !board.finished);
  const box = useMemo(() => {
    const chosen = [...selection].flatMap((id) => items.get(id) ?? []);
    const shown = chosen.filter((item) => !item.deleted && item.pageId === pageId);
    const isAllowed = shown.every((item) => mayChangeItem(rights, item, me?.personId));
    return isAllowed && shown.length > 0 ? shown.map(itemBounds).reduce(union) : null;
  }, [selection, items, pageId, me, rights]);
  const isNote = useBoardState(store, (state) => selectedNote(state) !== null);
  return box && isOpen ? <DeleteButton store={store} box={box} isNote={isNote} /> : null;
}

type Box = ReturnType<typeof itemBounds>;

/** Moves with the view, and is therefore apart. */
function DeleteButton({ store, box, isNote }: { store: BoardStore; box: Box; isNote: boolean }) {
  const viewport = useBoardState(store, (state) => state.viewport);
  const { x: right, y: top } = boardToScreen(viewport, box.x + box.w, box.y);
  const { y: bottom } = boardToScreen(viewport, box.x, box.y + box.h);
  // Beside a note stand its votes and what it is about.
  const below = Math.max(bottom + 8, top + (isNote ? 108 : 52));
  // What reaches behind the tools, or farther, has it inside.
  const inSight = Math.max(stageSize().height - TOOLS_HEIGHT, top + 52);
  const deleteSelection = () => {
    store.commit(deleteOps(store, store.getState().selection));
    store.clearSelection();
  };
  return (
    <div
      className={style.selection}
      // The board's own left and right are the same in every language.
      style={{
        left: `max(4px, min(${right + 8}px, 100% - 60px))`,
        top: top - 52 >= 72 ? top - 52 : Math.min(below, inSight),
      }}
    >
      <IconButton label={translate('Delete')} icon={<Trash2 />} onClick={deleteSelection} />
    </div>
  );
}
