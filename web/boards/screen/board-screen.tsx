import { type MouseEvent, useCallback, useEffect, useMemo, useState } from 'react';
import { isInking, type ToolKind } from '#shared/boards/placing.ts';
import { boardRights, mayChangeItem } from '#shared/boards/rights.ts';
import { textLayoutBox } from '#shared/boards/text-fit.ts';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { type BoardTool, DEFAULT_TOOL } from '../board-tool.ts';
import { BoardCanvas } from '../canvas/board-canvas.tsx';
import { palmGuard } from '../input/palm-guard.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BoardToolbar } from '../toolbar/board-toolbar.tsx';
import { ItemTextEditor } from '../writing/item-text-editor.tsx';
import { BackToBoards } from './back-to-boards.tsx';
import { BoardHeader } from './board-header.tsx';
import { BoardNotices } from './board-notices.tsx';
import style from './board-screen.module.css';
import { SelectionButton } from './selection-button.tsx';
import { toolWithin, useToolKeys } from './tool-keys.ts';

type Props = { store: BoardStore; boardKey: string; boardId: string; publicMode: boolean };

export function BoardScreen({ store, boardKey, boardId, publicMode }: Props) {
  const status = useBoardState(store, (state) => state.status);
  const board = useBoardState(store, (state) => state.board);
  const boardDeleted = useBoardState(store, (state) => state.boardDeleted);
  const error = useBoardState(store, (state) => state.error);
  useDocumentTitle(board?.title ?? translate('Lumra'));

  if (status === 'removed') {
    const title = boardDeleted
      ? translate('This board was deleted')
      : translate('You are no longer on this board');
    const text = boardDeleted
      ? translate('The host deleted the board.')
      : translate('The host took you off the board.');
    return <Instead title={title} text={text} hasBack={!publicMode} />;
  }
  if (status === 'error' && !board) {
    const title = translate('This board could not be opened');
    return <Instead title={title} text={error ?? ''} hasBack={!publicMode} />;
  }
  return (
    <section className={style.screen} onContextMenu={keepMenuForTexts}>
      <BoardHeader store={store} boardId={boardId} publicMode={publicMode} />
      <Desk store={store} boardKey={boardKey} />
    </section>
  );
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

/** The board itself with all that floats over it. */
function Desk({ store, boardKey }: { store: BoardStore; boardKey: string }) {
  const board = useBoardState(store, (state) => state.board);
  const me = useBoardState(store, (state) => state.me);
  const canUndo = useBoardState(store, (state) => state.undo.length > 0);
  const canRedo = useBoardState(store, (state) => state.redo.length > 0);
  const rights = useMemo(() => boardRights({ board, me }), [board, me]);
  const [tool, setTool] = useState<BoardTool>(DEFAULT_TOOL);
  const [lastInk, setLastInk] = useState<ToolKind>('pen');
  /** The item whose text is being written. */
  const [editing, setEditing] = useState<string | null>(null);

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
    const { items, me, board } = store.getState();
    const item = items.get(id);
    const isWritten = item && !item.deleted && textLayoutBox(item) !== null;
    if (isWritten && mayChangeItem(boardRights({ board, me }), item, me?.personId)) setEditing(id);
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
      <BoardNotices store={store} />
      {editing ? (
        <ItemTextEditor key={editing} store={store} id={editing} onClose={() => setEditing(null)} />
      ) : (
        <SelectionButton store={store} rights={rights} />
      )}
      {board && !board.finished && (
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
    </div>
  );
}

function ignorePalms(event: MouseEvent): void {
  const { pointerType } = event.nativeEvent as PointerEvent;
  if (pointerType !== 'touch' || !palmGuard.blocksTouchClick(performance.now())) return;
  event.preventDefault();
  event.stopPropagation();
}

/** Over the board, a long press means something else. */
function keepMenuForTexts(event: MouseEvent): void {
  const { target } = event;
  const isText = target instanceof Element && target.closest('input, textarea, a[href], [contenteditable]');
  if (!isText) event.preventDefault();
}
