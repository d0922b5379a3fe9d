/*
 * Lays the canvas, the page tabs, the text editor, the notices, the dialogs and the bars at the
 * bottom over one another, and decides which of them are there. The board, its items and the undo
 * steps live in the store; the tool in hand, the item being written and the open dialogs live
 * here. Rights are worked out from the board and the person, and they limit the tool, the editing
 * and the adding of numbers. The canvas reports back when something is placed or is to be edited,
 * and that changes the tool or opens an editor.
 */
import {
  type CSSProperties,
  type DragEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { itemAt } from '#shared/boards/item-geometry.ts';
import { isInking, type ToolKind } from '#shared/boards/placing.ts';
import { pdfOf } from '#shared/boards/reports.ts';
import { boardRights, mayChangeItem } from '#shared/boards/rights.ts';
import { textLayoutBox } from '#shared/boards/text-fit.ts';
import { screenToBoard } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { useKeyboardInset } from '#web/foundation/host/keyboard-inset.ts';
import { KEEPS_ABOVE_KEYBOARD } from '#web/foundation/host/phone-keyboard.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { type BoardTool, DEFAULT_TOOL } from '../board-tool.ts';
import { BoardCanvas } from '../canvas/board-canvas.tsx';
import { FinishedBanner } from '../ending/finished-banner.tsx';
import { palmGuard } from '../input/palm-guard.ts';
import type { ReportFile } from '../numbers/report-file.tsx';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BoardToolbar } from '../toolbar/board-toolbar.tsx';
import { ItemTextEditor } from '../writing/item-text-editor.tsx';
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
  inCall: boolean;
  children: ReactNode;
};

/** Few boards have numbers, and few people put them there. */
const NumbersDialog = onDemand(async () => (await import('../numbers/numbers-dialog.tsx')).NumbersDialog);
const ReportPdf = onDemand(async () => (await import('../numbers/report-file.tsx')).ReportPdf);
/** Of boards that the assistant laid out. */
const SibboDraftBar = onDemand(
  async () => (await import('../ending/draft-bar.tsx')).SibboDraftBar,
  // The first view leaves room for it.
  <div className={style.draftRoom} data-board-chrome />,
);

/** The board itself with all that floats over it. */
export function Desk({ store, boardKey, boardId, publicMode, inCall, children }: Props) {
  const board = useBoardState(store, (state) => state.board);
  const me = useBoardState(store, (state) => state.me);
  const canUndo = useBoardState(store, (state) => state.undo.length > 0);
  const canRedo = useBoardState(store, (state) => state.redo.length > 0);
  // Kept until the board or the person changes, since `choose` and the effect on the tool depend
  // on this object and would otherwise change at each render.
  const rights = useMemo(() => boardRights({ board, me }), [board, me]);
  const [tool, setTool] = useState<BoardTool>(DEFAULT_TOOL);
  // Remembered apart from the tool, so that a pen can go back to inking after a note or a text was
  // placed.
  const [lastInk, setLastInk] = useState<ToolKind>('pen');
  /** The item whose text is being written. */
  const [editing, setEditing] = useState<string | null>(null);
  /** The card whose numbers are changed; without an id a new one. */
  const [numbers, setNumbers] = useState<{ id: string | null; file?: File } | null>(null);
  const [pdf, setPdf] = useState<ReportFile | null>(null);
  // False while the board is still loading and once it is finished; the toolbar and the format bar
  // are gone then, and the page tabs treat nobody as host.
  const isOpen = board !== null && !board.finished;
  /** In a call the bars would leave nothing of the board: its pages are turned there, and made elsewhere. */
  const isNarrow = usePhoneLayout();
  // Visitors by link or code do not add numbers, even when they may edit the board.
  const mayAddNumbers = rights.canEdit && !publicMode;

  // Takes a whole tool from the toolbar, settings included, whereas `choose` changes the kind
  // alone and keeps the rest.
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
  // Rights can change while a tool is in hand, so its kind is fitted to them again. Before the
  // board has come there is nothing to judge by, and the tool stays as it is.
  useEffect(() => {
    if (board) setTool((old) => ({ ...old, kind: toolWithin(rights, old.kind) }));
  }, [board, rights]);

  // Somebody who drew with a marker kind and placed a note with the pen gets that kind back; after
  // a mouse or a finger it is 'select'. Without the right to edit, a pen ends at 'select' too.
  const onPlaced = (_: 'note' | 'text', pointerType: string) =>
    choose(pointerType === 'pen' && rights.canEdit ? lastInk : 'select');

  // Reads the store at the moment of the call, so an item that is gone by then opens nothing. A
  // report opens its numbers for those who may change them and its PDF for the others; anything
  // else opens the text editor, if its text may be changed.
  const edit = (id: string) => {
    const item = store.getState().items.get(id);
    if (item?.kind !== 'report') {
      if (canEditItemText(store.getState(), item)) setEditing(id);
    } else if (mayAddNumbers) setNumbers({ id });
    else setPdf(pdfOf(item));
  };
  // The default is stopped before the checks, so a refused file does not open in the browser
  // either. Of several files the first counts, and while the numbers dialog is open a further drop
  // is ignored.
  const drop = (event: DragEvent) => {
    event.preventDefault();
    const [file] = event.dataTransfer.files;
    if (!file || !mayAddNumbers || numbers) return;
    setNumbers({ id: cardUnder(store, event), file });
  };

  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- stops only what a resting hand presses
    <div
      className={style.desk}
      {...{ [KEEPS_ABOVE_KEYBOARD]: '' }}
      onClickCapture={ignorePalms}
      onDragOver={(event) => takeFiles(event, mayAddNumbers)}
      onDrop={drop}
    >
      <BoardCanvas
        store={store}
        boardKey={boardKey}
        tool={tool}
        editingId={editing}
        onEditNote={edit}
        onPlaced={onPlaced}
      />
      <PageTabs store={store} isHost={rights.isHost && isOpen && !(inCall && isNarrow)} />
      {editing ? (
        <ItemTextEditor key={editing} store={store} id={editing} onClose={() => setEditing(null)} />
      ) : (
        <SelectionButton store={store} rights={rights} />
      )}
      <NoteBoxes store={store} boardId={boardId} editing={editing} publicMode={publicMode} />
      {/* Over what is being written. */}
      <BoardNotices store={store}>
        {board?.draft && !publicMode && (
          <SibboDraftBar boardId={boardId} isSample={board.sample} fromChat={board.fromChat} />
        )}
        <FinishedBanner store={store} boardId={boardId} withButtons={!publicMode} inCall={inCall} />
      </BoardNotices>
      {numbers && (
        <NumbersDialog
          key={numbers.id}
          store={store}
          boardKey={boardKey}
          id={numbers.id}
          file={numbers.file}
          onClose={() => setNumbers(null)}
        />
      )}
      {pdf && <ReportPdf boardKey={boardKey} file={pdf} onClose={() => setPdf(null)} />}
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
            onNumbers={mayAddNumbers ? () => setNumbers({ id: null }) : undefined}
          />
        )}
      </Foot>
    </div>
  );
}

/** Everything that stands at the bottom, above the keyboard of a phone while that is there. */
function Foot({ children }: { children: ReactNode }) {
  // The height reaches the styles as a custom property. At 0 the data attribute becomes undefined
  // and React leaves it out, so its mere presence tells that the keyboard is up.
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
    // A selection counts when it holds exactly one item; with two selected, `selected` is
    // undefined and no bar shows. An item being written goes before the selection.
    const [selected] = state.selection.size === 1 ? state.selection : [];
    const id = editing ?? selected;
    return id && canEditItemText(state, state.items.get(id)) ? id : null;
  });
  return shown && <TextFormatBar store={store} itemId={shown} />;
}

function canEditItemText({ board, me }: BoardStoreState, item: BoardItem | undefined): boolean {
  // A null layout box rules the item out before any rights are looked at, as does a deleted item.
  if (!item || item.deleted || textLayoutBox(item) === null) return false;
  return mayChangeItem(boardRights({ board, me }), item, me?.personId);
}

/** Without it, the browser would open the file in the place of the board. Its pointer tells who cannot drop one here. */
function takeFiles(event: DragEvent, isWelcome: boolean): void {
  // Dragged texts and links are left to the browser. During a drag, the types can be read but the
  // files themselves cannot, so nothing more is checked here.
  if (!event.dataTransfer.types.includes('Files')) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = isWelcome ? 'copy' : 'none';
}

/** A report that is dropped on a card is its new one. */
function cardUnder(store: BoardStore, event: DragEvent): string | null {
  // The pointer is measured from the window and the viewport from the desk, so the desk's corner
  // comes off first: with the desk at left 100, a drop at 340 lies 240 into it.
  const { viewport, items, pageId } = store.getState();
  const { left, top } = event.currentTarget.getBoundingClientRect();
  const { x, y } = screenToBoard(viewport, event.clientX - left, event.clientY - top);
  // The store holds the items of all pages. Without the filter, a card at the same place on
  // another page could take the report.
  const item = itemAt(
    [...items.values()].filter((one) => one.pageId === pageId),
    x,
    y,
  );
  // Null stands for a new card, so a drop beside the cards or on another kind of item makes one.
  return item?.kind === 'report' ? item.id : null;
}

/**
 * Runs in the capture phase at the desk, so a stopped click reaches no button inside it. Clicks of
 * a mouse or a pen pass, and so do those whose event carries no pointer type.
 */
function ignorePalms(event: MouseEvent): void {
  const { pointerType } = event.nativeEvent as PointerEvent;
  if (pointerType !== 'touch' || !palmGuard.blocksTouchClick(performance.now())) return;
  event.preventDefault();
  event.stopPropagation();
}
