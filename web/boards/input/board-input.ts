/**
 * From presses to gestures. A pen always wins over fingers, fingers move the paper where there is a pen, and hands that
 * rest on the screen do nothing.
 */
import { handleAt, itemHandles } from '#shared/boards/handles.ts';
import {
  type Box,
  hitsItem,
  holds,
  isEmptyNote,
  itemAt,
  itemBounds,
  type Point,
  widened,
} from '#shared/boards/item-geometry.ts';
import { gestureFor, isInking, isPlacing, tenth } from '#shared/boards/placing.ts';
import { pdfOf } from '#shared/boards/reports.ts';
import { mayChangeItem } from '#shared/boards/rights.ts';
import { textLayoutBox } from '#shared/boards/text-fit.ts';
import type { Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { showsHandles } from '../board-tool.ts';
import { startErase } from '../gestures/erase.ts';
import { clientPoint, type Desk, type Gesture } from '../gestures/gesture.ts';
import { startInk } from '../gestures/ink.ts';
import { type Glide, startPan, startPinch } from '../gestures/pan.ts';
import { startPlace } from '../gestures/place.ts';
import { startReshape } from '../gestures/reshape.ts';
import { startMarquee, startMove } from '../gestures/select.ts';
import { palmGuard } from './palm-guard.ts';
import { classifyPointer, penWasSeen, rememberPenSeen } from './pointers.ts';

/**
 * Two presses on one item count as a double tap if they are closer than this in time, in ms, and
 * closer than the next constant in screen pixels.
 */
const DOUBLE_TAP_MS = 350;
const DOUBLE_TAP_SLOP = 20;
/** After a pen stroke, the controls over the board stay out of the hand's way for so long. */
const INKING_MS = 350;
/** What a resting hand did to the view shortly before the pen came is taken back. */
const HAND_MS = 2500;
/**
 * The hand may also have lifted already, but no longer ago than this when the pen comes down.
 */
const HAND_UP_MS = 700;
/** A press so far outside of an empty note that is being written removes it, in screen pixels. */
const EMPTY_NOTE_REACH = 24;

/**
 * Turns pointer events into at most one running gesture. `down` chooses it, `move` feeds it and
 * `up` ends it; `begin` and `finish` are the two places that set `gesture`, so the redraws and the
 * `is-inking` class stay in step with it.
 */
export function createBoardInput(desk: Desk, glide: Glide, editing: () => string | null) {
  const { store, element } = desk;
  // The fingers that count as touching, by pointer id. `startPinch` keeps this very map and reads
  // it on each move, so it has to be changed in place and never replaced.
  const fingers = new Map<number, Point>();
  let gesture: Gesture | null = null;
  // The view from before the first finger came down, for `penOverHands` to go back to.
  let touchStart: { view: Viewport; at: number } | null = null;
  let lastTouchUp: { view: Viewport; began: number; ended: number } | null = null;
  let lastTap: { id: string; at: number; point: Point } | null = null;
  // The id of the pen while it is down; fingers do not move anything meanwhile.
  let pen: number | null = null;
  let isPenKnown = penWasSeen();
  let inking: ReturnType<typeof setTimeout> | undefined;
  /** Where the pointer was last, in board units. */
  let pointer: Point | null = null;

  const now = () => performance.now();
  const isOfFinger = (one: Gesture) => one.pointerType === 'touch';

  function begin(next: Gesture): void {
    gesture = next;
    if (next.kind === 'ink' && next.pointerType === 'pen') {
      // Otherwise the timer of the stroke before could take the class away in the middle of this
      // one.
      clearTimeout(inking);
      element.parentElement?.classList.add('is-inking');
    }
    desk.redraw();
  }

  function finish(how: (gesture: Gesture) => void): void {
    const over = gesture;
    if (!over) return;
    // Cleared before `how` runs, so that whatever this sets off finds no gesture running and
    // cannot end it twice.
    gesture = null;
    how(over);
    if (over.kind === 'ink' && over.pointerType === 'pen') {
      clearTimeout(inking);
      inking = setTimeout(() => element.parentElement?.classList.remove('is-inking'), INKING_MS);
    }
    desk.redraw();
  }
  const drop = () => finish((one) => one.drop());

  /** The pen came down: what the hand did before was not meant. */
  function penOverHands(): void {
    const at = now();
    const restore = (view: Viewport) => {
      // A glide still running would carry the restored view away again.
      glide.stop();
      desk.setView(view);
    };
    // A finger gesture is dropped in any case, but the view goes back just for a recent touch: one
    // that began 1000 ms ago is undone, one from 3000 ms ago has moved the paper for good.
    if (gesture && isOfFinger(gesture)) {
      drop();
      if (touchStart && at - touchStart.at < HAND_MS) restore(touchStart.view);
    } else if (lastTouchUp && at - lastTouchUp.ended < HAND_UP_MS && at - lastTouchUp.began < HAND_MS) {
      restore(lastTouchUp.view);
    }
    lastTouchUp = null;
    // Has to come before `clear`, which would leave no ids to mark.
    palmGuard.markPalm(fingers.keys(), at);
    fingers.clear();
  }

  /** Answers whether this finger may begin something. */
  function touchDown(event: PointerEvent): boolean {
    const { pointerId, width, height } = event;
    if (palmGuard.touchDown(pointerId, width, height, now(), isPenKnown)) return false;
    // Fingers that join later do not change the view to return to.
    if (fingers.size === 0) touchStart = { view: desk.view(), at: now() };
    fingers.set(pointerId, clientPoint(event));
    element.setPointerCapture(pointerId);
    // A second finger turns what the first began into a pinch. A gesture of the pen or mouse is
    // not disturbed.
    if (fingers.size === 2 && (!gesture || isOfFinger(gesture))) {
      drop();
      begin(startPinch(desk, fingers));
    }
    // True for the first finger alone: the second has its pinch by now, and further ones begin
    // nothing.
    return fingers.size === 1;
  }

  function down(event: PointerEvent): void {
    const { pointerId, pointerType } = event;
    // Any press catches paper that is still sliding.
    glide.stop();
    if (pointerType === 'pen') {
      palmGuard.penSeen(now());
      if (!isPenKnown) rememberPenSeen();
      isPenKnown = true;
      penOverHands();
    }
    // Its release was lost.
    if (pointerType !== 'touch' && gesture && !isOfFinger(gesture)) {
      // A stroke whose release never came is kept as drawn; other gestures are dropped without a
      // change.
      finish((one) => (one.kind === 'ink' ? one.end(false) : one.drop()));
    }
    // Whoever was writing ends that by it, before the board is looked at. That is all that a placing tool does then.
    const wasWriting = editing() !== null;
    // Taking the focus may end the writing, so `wasWriting` has to be read before this.
    element.focus({ preventScroll: true });
    if (pointerType === 'touch' && !touchDown(event)) return;
    const intent = classifyPointer(event, isPenKnown);
    // A pinch may have begun in `touchDown`, or another pointer may be busy.
    if (intent === 'ignore' || gesture) return;
    if (pointerType !== 'touch') element.setPointerCapture(pointerId);
    if (pointerType === 'pen') {
      pen = pointerId;
      palmGuard.penDown(now());
    }
    event.preventDefault();
    pointer = desk.boardPoint(clientPoint(event));
    removeEmptyNote(pointer);
    if (!wasWriting || !isPlacing(desk.tool().kind)) begin(gestureOf(event, intent));
  }

  function removeEmptyNote(at: Point): void {
    const id = editing();
    const note = id === null ? undefined : store.getState().items.get(id);
    if (
      !note ||
      !mayChange(note) ||
      !isEmptyNote(desk.pageItems(), note, note.kind === 'note' ? note.data.text : '')
    )
      return;
    // 24 pixels to the sides and below, but twice that above: at zoom 2 these are 12 and 24 board
    // units.
    const reach = EMPTY_NOTE_REACH / desk.view().z;
    const around: Box = widened(itemBounds(note), reach);
    // Above it stands the bar that formats its text.
    if (holds({ ...around, y: around.y - reach, h: around.h + reach }, at)) return;
    store.commit([{ type: 'delete', ids: [note.id] }]);
    store.clearSelection();
  }

  // The order of the checks matters: panning and missing rights come first, then erasing, then the
  // handles of the selected item, and last what lies under the pointer.
  function gestureOf(event: PointerEvent, intent: 'draw' | 'erase' | 'pan'): Gesture {
    const { kind: tool } = desk.tool();
    const { canEdit, canNotes } = desk.rights();
    // With the right to notes alone, just the note and select tools do more than pan.
    const mayDraw = canEdit || (canNotes && (tool === 'note' || tool === 'select'));
    if (intent === 'pan' || tool === 'pan' || (intent === 'draw' && !mayDraw)) {
      const pdf = canEdit ? undefined : pdfPressedTwice(event);
      // The empty set means that nothing is dragged; a tap just opens the PDF.
      return pdf ? startMove(desk, event, new Set(), pdf.id) : startPan(desk, event, glide);
    }
    if (intent === 'erase' || tool === 'eraser') {
      return canEdit ? startErase(desk, event) : startPan(desk, event, glide);
    }
    const at = desk.boardPoint(clientPoint(event));
    const selected = singleSelected();
    const handle =
      selected && canEdit && showsHandles(tool)
        ? handleAt(selected, desk.view().z, at, itemHandles(selected), event.pointerType)
        : null;
    // `gestureFor` decides from the tool, the rights and the selection. The conditions after it
    // also narrow the types for the calls they guard.
    const pressed = gestureFor({
      tool,
      canEdit,
      handle,
      isOnSelected: selected !== undefined && hitsItem(selected, at.x, at.y),
      selectedKind: selected?.kind ?? null,
    });
    if (pressed === 'ink' && isInking(tool)) return startInk(desk, event, tool);
    if ((pressed === 'rotate' || pressed === 'resize') && selected && handle) {
      return startReshape(desk, event, selected, handle);
    }
    if (pressed === 'select' || !isPlacing(tool)) return pressToSelect(event, at);
    const writing = tool === 'note' || tool === 'text' ? writtenAt(at) : undefined;
    if (!writing) return startPlace(desk, event, tool);
    // A press on a note with the note tool writes on it, instead of putting another one there.
    store.select([writing.id]);
    // A tap opens the text, while a drag moves the item for those who may edit.
    return startMove(desk, event, new Set([writing.id]), writing.id);
  }

  /** The handles belong to it. */
  function singleSelected(): BoardItem | undefined {
    const { selection, items, pageId } = store.getState();
    // With none or several selected the id matches no item, and no handles are offered. An item
    // that was deleted, or lies on another page than the one shown, does not count either.
    const [id = ''] = selection.size === 1 ? selection : [];
    const item = items.get(id);
    return item && !item.deleted && item.pageId === pageId ? item : undefined;
  }

  const mayChange = (item: BoardItem) => mayChangeItem(desk.rights(), item, store.getState().me?.personId);

  function writtenAt({ x, y }: Point): BoardItem | undefined {
    const item = itemAt(desk.pageItems(), x, y);
    const isWritten = item?.kind === 'note' || item?.kind === 'text';
    return item && isWritten && mayChange(item) ? item : undefined;
  }

  /** Whoever only looks can still read what lies there. */
  function pdfPressedTwice(event: PointerEvent): BoardItem | undefined {
    const point = clientPoint(event);
    const { x, y } = desk.boardPoint(point);
    const item = itemAt(desk.pageItems(), x, y);
    if (!item || !pdfOf(item)) return undefined;
    const isSecond = isDoubleTap(item, point);
    // Forgotten after a double tap, so that a third press counts as a first one again.
    lastTap = isSecond ? null : { id: item.id, at: now(), point };
    return isSecond ? item : undefined;
  }

  function pressToSelect(event: PointerEvent, at: Point): Gesture {
    const item = itemAt(desk.pageItems(), at.x, at.y);
    if (!item) return startMarquee(desk, event);
    if (isDoubleTap(item, clientPoint(event))) {
      lastTap = null;
      // The second press opens the item on release, and just if it has not moved. Without the
      // right to change it, that holds for a PDF alone.
      return startMove(desk, event, new Set(), mayChange(item) || pdfOf(item) ? item.id : null);
    }
    lastTap = { id: item.id, at: now(), point: clientPoint(event) };
    const { selection } = store.getState();
    // A press on an item that is already chosen leaves the selection alone, so that all of it can
    // be dragged together.
    if (event.shiftKey) store.select([item.id], 'toggle');
    else if (!selection.has(item.id)) store.select([item.id]);
    // Read anew, because `selection` above was taken before `select` changed it.
    return startMove(desk, event, mayChange(item) ? store.getState().selection : new Set());
  }

  function isDoubleTap(item: BoardItem, { x, y }: Point): boolean {
    // Only items with a text layout and reports open. A second press 12 pixels across and 15 down
    // is about 19.2 away and counts; 12 and 16 make exactly 20, which is too far.
    const opens = textLayoutBox(item) !== null || item.kind === 'report';
    return (
      opens &&
      lastTap?.id === item.id &&
      now() - lastTap.at < DOUBLE_TAP_MS &&
      Math.hypot(x - lastTap.point.x, y - lastTap.point.y) < DOUBLE_TAP_SLOP
    );
  }

  function move(event: PointerEvent): void {
    const { pointerId, pointerType, buttons, pressure } = event;
    if (pointerType === 'pen') palmGuard.penSeen(now());
    if (pointerType === 'touch') {
      // Fingers that the palm guard refused, or that the pen swept away, are not in the map and
      // stay without effect.
      if (pen !== null || !fingers.has(pointerId)) return;
      // Comes before the pinch below, which reads the new place from the map and not from the
      // event.
      fingers.set(pointerId, clientPoint(event));
    }
    // Handled apart because its `pointerId` is null and would match no pointer further down. The
    // shared cursor stays where it was.
    if (gesture?.kind === 'pinch') {
      gesture.move(event);
      return;
    }
    pointer = desk.boardPoint(clientPoint(event));
    store.cursor(tenth(pointer.x), tenth(pointer.y));
    if (desk.tool().kind === 'eraser') desk.redraw();
    if (gesture?.pointerId !== pointerId) return;
    // It was released elsewhere.
    if (pointerType !== 'touch' && buttons === 0 && pressure === 0) up(event);
    else gesture.move(event);
  }

  function up(event: PointerEvent, isCancelled = false): void {
    const { pointerId, pointerType } = event;
    if (pointerId === pen) {
      pen = null;
      palmGuard.penUp(now());
    }
    if (pointerType === 'touch') {
      palmGuard.touchUp(pointerId);
      // A finger that was never let in, or was cleared when the pen came, has nothing to end.
      if (!fingers.delete(pointerId)) return;
      // Remembered when the last finger lifts, for a pen that follows shortly after the hand.
      if (isPenKnown && fingers.size === 0 && touchStart) {
        lastTouchUp = { view: touchStart.view, began: touchStart.at, ended: now() };
      }
      // A pinch lasts until both fingers are up. With one left its moves do nothing, so the paper
      // does not jump.
      if (gesture?.kind === 'pinch' && fingers.size === 0) finish((one) => one.end(false));
    }
    if (gesture?.pointerId === pointerId) finish((one) => one.end(isCancelled));
  }

  /** Whatever is left of them: the system does not tell of each finger. */
  function fingersGone({ touches }: TouchEvent): void {
    // Acts when no touch is left on the screen, and clears up after fingers whose release was not
    // reported.
    if (touches.length > 0) return;
    if (gesture && isOfFinger(gesture)) drop();
    fingers.clear();
    touchStart = null;
    palmGuard.fingersGone();
  }

  return {
    // A getter, so that callers see the gesture of the moment and not the one from when this
    // object was made.
    get gesture() {
      return gesture;
    },
    get pointer() {
      return pointer;
    },
    singleSelected,
    down,
    move,
    // Passes the event alone, so that a caller cannot set `isCancelled` by accident.
    up: (event: PointerEvent) => up(event),
    cancel: (event: PointerEvent) => up(event, true),
    fingersGone,
    stop: () => {
      // Has to come first: dropping a pen stroke starts the `inking` timer, which the next line
      // then clears.
      drop();
      clearTimeout(inking);
      element.parentElement?.classList.remove('is-inking');
      palmGuard.reset();
    },
  };
}
