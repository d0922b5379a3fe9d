import {
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { isEmptyNote } from '#shared/boards/item-geometry.ts';
import { BOARD_INK, inkForTheme, noteFill } from '#shared/boards/paint/colours.ts';
import { cachedTextFit } from '#shared/boards/paint/paint-text.ts';
import { boardRights, isHeldBack, mayChangeItem } from '#shared/boards/rights.ts';
import { itemFormat } from '#shared/boards/text-fit.ts';
import { fontOf } from '#shared/boards/text-widths.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { directionOf } from '#shared/texts/direction.ts';
import { maxItemText } from '#shared/vocabulary/boards.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { followKeyboard } from '#web/foundation/host/keyboard-inset.ts';
import { translate } from '#web/foundation/words.ts';
import { stageSize } from '../canvas/stage-size.ts';
import { useIsDark } from '../canvas/use-is-dark.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { keepAboveKeyboard } from './above-keyboard.ts';
import style from './item-text-editor.module.css';
import { lookCloser, writtenBox } from './look-closer.ts';
import { toggleFormat } from './text-format.ts';
import { boxFor, type Opened, openText, resized, textOf, textOps } from './written-text.ts';

type Props = { store: BoardStore; id: string; onClose: () => void };

const KEEP_MS = 500;

/** Measures texts as the board paints them. */
const paper = document.createElement('canvas').getContext('2d');

/** Writes on a note, a text or a shape, exactly where the board shows what is written. */
export function ItemTextEditor({ store, id, onClose }: Props) {
  const item = useBoardState(store, ({ items }) => items.get(id));
  const [opened] = useState(() => item && paper && openText(paper, item, roomFor(store, item)));
  if (!item || !opened || !paper) return null;
  return <Editor {...{ store, item, onClose, opened, paper }} />;
}

function roomFor(store: BoardStore, item: BoardItem): number {
  const { viewport } = store.getState();
  return (stageSize().width - 16) / viewport.z - (item.x - viewport.x);
}

type EditorProps = Omit<Props, 'id'> & { item: BoardItem; opened: Opened; paper: CanvasRenderingContext2D };

function Editor({ store, item, onClose, opened, paper }: EditorProps) {
  const isDark = useIsDark();
  const [text, setText] = useState(opened.text);
  const place = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const mayWrite = useBoardState(store, (state) => mayWriteOn(state, item));
  /** The host has finished the board, or lets this person only look from now on. */
  const isClosed = useBoardState(store, (state) => !mayWriteOn(state, item) && !isHeldBack(state));
  const isOnPage = useBoardState(store, ({ pageId }) => pageId === item.pageId);
  const latest = useRef(text);
  const isOver = useRef(false);
  /** What the board has of it. */
  const kept = useRef(opened);
  const sized = resized(opened, itemFormat(item).size ?? opened.size);
  const ops = () => textOps(store, paper, { ...kept.current, ...sized }, latest.current);
  const keepSoon = useRef(() => {});

  const write = (next: string) => {
    latest.current = next;
    setText(next);
    keepSoon.current();
  };
  const save = () => {
    // While the host has paused everyone, the words wait here.
    if (isOver.current || !mayWriteOn(store.getState(), item)) return;
    isOver.current = true;
    store.commit(ops());
    onClose();
  };
  /** The board is left, whatever the host says. The words go up once everyone may go on. */
  const leave = () => {
    save();
    if (isOver.current) return;
    isOver.current = true;
    store.commitLater(ops());
    onClose();
  };
  /** Phones end pages that nobody sees. Whoever comes back goes on writing. */
  const keep = () => {
    if (!document.hidden || isOver.current || latest.current.trim() === '') return;
    if (isHeldBack(store.getState())) store.commitLater(ops());
    else if (mayWriteOn(store.getState(), item)) store.commit(ops());
    else return;
    const now = store.getState().items.get(item.id);
    if (now) write(textOf(now));
    kept.current = { ...kept.current, text: latest.current };
  };
  const does = useRef({ save, leave, keep, ops });
  useLayoutEffect(() => {
    does.current = { save, leave, keep, ops };
  });
  // A browser that crashes tells nobody.
  useEffect(() => {
    const key = newClientKey();
    let timer: ReturnType<typeof setTimeout> | undefined;
    keepSoon.current = () => {
      timer ??= setTimeout(() => {
        timer = undefined;
        store.keepWriting({ key, ops: does.current.ops() });
      }, KEEP_MS);
    };
    return () => {
      clearTimeout(timer);
      store.keepWriting(null);
    };
  }, [store]);

  // The board moves in every frame, and React need not hear of it.
  useLayoutEffect(() => {
    const follow = () => {
      const { viewport } = store.getState();
      const { x, y, w } = writtenBox(viewport, item);
      const zoom = w / item.w;
      const look = place.current?.style;
      look?.setProperty('--zoom', String(zoom));
      look?.setProperty('transform', `translate(${x}px, ${y}px) scale(${zoom})`);
      place.current?.toggleAttribute('data-larger', zoom > viewport.z * 1.01);
    };
    follow();
    const ends = [store.subscribe(follow), followKeyboard(follow)];
    return () => ends.forEach((end) => end());
  }, [store, item]);

  useLayoutEffect(() => {
    box.current?.focus({ preventScroll: true });
    box.current?.select();
    // Neither leaving the board nor closing the window takes the focus away first.
    const leaveNow = () => does.current.leave();
    const keepNow = () => does.current.keep();
    addEventListener('pagehide', leaveNow);
    document.addEventListener('visibilitychange', keepNow);
    return () => {
      removeEventListener('pagehide', leaveNow);
      document.removeEventListener('visibilitychange', keepNow);
      leaveNow();
    };
  }, []);
  useLayoutEffect(() => lookCloser(store, opened.item), [store, opened]);
  useEffect(() => keepAboveKeyboard(store, () => box.current), [store]);

  // The host turned the page, or somebody deleted the item; or the host lets everyone go on, and nobody is writing.
  useEffect(() => {
    const isLeft = document.activeElement !== box.current;
    if (mayWrite && (!isOnPage || item.deleted || isLeft)) does.current.save();
  }, [mayWrite, isOnPage, item.deleted]);

  useEffect(() => {
    if (isClosed) does.current.leave();
  }, [isClosed]);

  const cancel = () => {
    const hasWords = text !== opened.text && text.trim() !== '';
    const { items, me } = store.getState();
    // Who adds notes alone cannot undo it.
    if (hasWords && me?.role === 'notes') {
      save();
      return;
    }
    isOver.current = true;
    const now = items.get(item.id);
    // Nothing stays of what was put there just now.
    const isNew = opened.text === '' && now?.deleted === false && textOf(now) === '';
    const isGone = isNew && (now.kind === 'text' || isEmptyNote(items.values(), now, ''));
    store.drop(hasWords ? ops() : [], isGone ? [{ type: 'delete', ids: [item.id] }] : []);
    onClose();
  };

  const press = (event: KeyboardEvent) => {
    event.stopPropagation();
    // The key ends a word of an input method.
    if (event.nativeEvent.isComposing) return;
    const isCommand = event.ctrlKey || event.metaKey;
    const format = isCommand && (['b', 'i', 'u'] as const).find((key) => key === event.key.toLowerCase());
    if (event.key === 'Escape') cancel();
    else if (isCommand && event.key === 'Enter') save();
    else if (format) toggleFormat(store, item.id, format);
    else return;
    event.preventDefault();
  };

  const blur = ({ relatedTarget, currentTarget }: FocusEvent<HTMLTextAreaElement>) => {
    // Whoever looks into another window comes back to where they were.
    if (document.activeElement === currentTarget) return;
    const isFormatting = relatedTarget instanceof Element && relatedTarget.closest('[data-keep-editing]');
    if (isFormatting) currentTarget.focus({ preventScroll: true });
    else save();
  };

  const size = boxFor(paper, item, text, sized);
  const fill = item.kind === 'shape' && item.data.fill ? noteFill(item.data.fill) : undefined;
  const look = lookOf(paper, item, text, size, sized.size, isDark);
  return (
    <div
      ref={place}
      className={style.place}
      style={{ '--fill': fill } as CSSProperties}
      hidden={!isOnPage || item.deleted}
    >
      <textarea
        ref={box}
        className={style.text}
        aria-label={labelOf(item)}
        data-item-kind={item.kind}
        dir={directionOf(text)}
        maxLength={maxItemText}
        readOnly={!mayWrite}
        data-fit-size={look.fontSize}
        style={look}
        value={text}
        onChange={({ target }) => write(target.value)}
        onKeyDown={press}
        onBlur={blur}
      />
    </div>
  );
}

const mayWriteOn = ({ board, me }: BoardStoreState, item: BoardItem): boolean =>
  mayChangeItem(boardRights({ board, me }), item, me?.personId);

function labelOf({ kind }: BoardItem): string {
  if (kind === 'note') return translate('Note text');
  return kind === 'text' ? translate('Text') : translate('Shape text');
}

/** As the board paints it, in board units. */
function lookOf(
  paper: CanvasRenderingContext2D,
  item: BoardItem,
  text: string,
  { w, h }: { w: number; h: number },
  size: number,
  isDark: boolean,
): CSSProperties {
  const placed = cachedTextFit(paper, { ...item, x: 0, y: 0, w, h }, text);
  if (!placed) return {};
  const { layout, fit } = placed;
  const top = fit.top - drawnHigher(paper, fontOf(layout.weight, fit.size, layout.italic), fit.lineHeight);
  // The caret stands behind the last letter.
  const caret = item.kind === 'text' ? size * 0.3 : 0;
  return {
    width: w + caret,
    height: h,
    marginBlockStart: Math.min(0, top),
    padding: `${Math.max(0, top)}px ${w - layout.x - layout.w}px 0 ${layout.x}px`,
    rotate: `${item.rot}deg`,
    fontSize: fit.size,
    fontWeight: layout.weight,
    fontStyle: layout.italic ? 'italic' : undefined,
    textDecoration: layout.underline ? 'underline' : undefined,
    lineHeight: `${fit.lineHeight}px`,
    textAlign: layout.align,
    background: item.kind === 'note' ? noteFill(item.data.colour) : 'var(--behind)',
    color: item.kind === 'text' ? inkForTheme(item.data.colour, isDark) : colourOn(item, isDark),
  };
}

/** A canvas puts letters at the top of their line, a text box in its middle. */
function drawnHigher(paper: CanvasRenderingContext2D, font: string, lineHeight: number): number {
  paper.font = font;
  paper.textBaseline = 'top';
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = paper.measureText('x');
  return (lineHeight - above - below) / 2 + above;
}

const colourOn = (item: BoardItem, isDark: boolean): string =>
  item.kind === 'shape' && !item.data.fill ? inkForTheme('#111111', isDark) : BOARD_INK;
