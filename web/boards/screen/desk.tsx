import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { isInking, type ToolKind } from '#shared/boards/placing.ts';
import { boardRights, mayChangeItem } from '#shared/boards/rights.ts';
import { textLayoutBox } from '#shared/boards/text-fit.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { type BoardTool, DEFAULT_TOOL } from '../board-tool.ts';
import { BoardCanvas } from '../canvas/board-canvas.tsx';
import { palmGuard } from '../input/palm-guard.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BoardToolbar } from '../toolbar/board-toolbar.tsx';
import { ItemTextEditor } from '../writing/item-text-editor.tsx';
import { useKeyboardInset } from '../writing/keyboard-inset.ts';
import { TextFormatBar } from '../writing/text-format-bar.tsx';
import { BoardNotices } from './board-notices.tsx';
import style from './board-screen.module.css';
import { NoteBoxes } from './note-boxes.tsx';
import { PageTabs } from './page-tabs.tsx';
import { SelectionButton } from './selection-button.tsx';
import { toolWithin, useToolKeys } from './tool-keys.ts';

type Props = {
  store: BoardStore;
  boardKey: string;
  boardId: string;
  publicMode: boolean;
  children: ReactNode;
};

/** The board itself with all that floats over it. */
export function Desk({ store, boardKey, boardId, publicMode, children }: Props) {
  const board = useBoardState(store, (state) => state.board);
  const me = useBoardState(store, (state) => state.me);
  const canUndo = useBoardState(store, (state) => state.undo.length > 0);
  const canRedo = useBoardState(store, (state) => state.redo.length > 0);
  const rights = useMemo(() => boardRights({ board, me }), [board, me]);
  const [tool, setTool] = useState<BoardTool>(DEFAULT_TOOL);
  const [lastInk, setLastInk] = useState<ToolKind>('pen');
  /** The item whose text is being written. */
  const [editing, setEditing] = useState<string | null>(null);
  const isOpen = board !== null && !board.finished;

  const change = useCallback((next: BoardTool) => {
    setTool(next);
    if (isInking(next.kind)) setLastInk(next.kind);
  }, []);
  const choose = useCallback(
    (kind: ToolKind) => {
      setTool((old) => ({ ...old, kind: toolWithin(rights, kind) }));
      if (isInking(kind)) setLastInk(kind);
    },
    [rights],
  );
  useToolKeys(rights, choose);
  useEffect(() => {
    if (board) setTool((old) => ({ ...old, kind: toolWithin(rights, old.kind) }));
  }, [board, rights]);

  const onPlaced = (_: 'note' | 'text', pointerType: string) =>
    choose(pointerType === 'pen' && rights.canEdit ? lastInk : 'select');

  const edit = (id: string) => {
    if (canEditItemText(store.getState(), store.getState().items.get(id))) setEditing(id);
  };

  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- stops only what a resting hand presses
    <div className={style.desk} onClickCapture={ignorePalms}>
      <BoardCanvas
        store={store}
        boardKey={boardKey}
        tool={tool}
        editingId={editing}
        onEditNote={edit}
        onPlaced={onPlaced}
      />
      <PageTabs store={store} isHost={rights.isHost && isOpen} />
      {editing ? (
        <ItemTextEditor key={editing} store={store} id={editing} onClose={() => setEditing(null)} />
      ) : (
        <SelectionButton store={store} rights={rights} />
      )}
      <NoteBoxes store={store} boardId={boardId} publicMode={publicMode} />
      {/* Over what is being written. */}
      <BoardNotices store={store} />
      <Foot>
        {children}
        {isOpen && <FormatOf store={store} editing={editing} />}
        {isOpen && (
          <BoardToolbar
            tool={tool}
            onTool={change}
            canEdit={rights.canEdit}
            canNotes={rights.canNotes}
            onUndo={store.undo}
            onRedo={store.redo}
            canUndo={canUndo}
            canRedo={canRedo}
          />
        )}
      </Foot>
    </div>
  );
}

/** Everything that stands at the bottom, above the keyboard of a phone while that is there. */
function Foot({ children }: { children: ReactNode }) {
  const keyboard = useKeyboardInset();
  return (
    <div
      className={style.foot}
      style={{ '--board-kb': `${keyboard}px` } as CSSProperties}
      data-above-keyboard={keyboard > 0 || undefined}
    >
      {children}
    </div>
  );
}

function FormatOf({ store, editing }: { store: BoardStore; editing: string | null }) {
  const shown = useBoardState(store, (state) => {
    const [selected] = state.selection.size === 1 ? state.selection : [];
    const id = editing ?? selected;
    return id && canEditItemText(state, state.items.get(id)) ? id : null;
  });
  return shown && <TextFormatBar store={store} itemId={shown} />;
}

function canEditItemText({ board, me }: BoardStoreState, item: BoardItem | undefined): boolean {
  if (!item || item.deleted || textLayoutBox(item) === null) return false;
  return mayChangeItem(boardRights({ board, me }), item, me?.personId);
}

function ignorePalms(event: MouseEvent): void {
  const { pointerType } = event.nativeEvent as PointerEvent;
  if (pointerType !== 'touch' || !palmGuard.blocksTouchClick(performance.now())) return;
  event.preventDefault();
  event.stopPropagation();
}
