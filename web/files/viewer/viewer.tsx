/*
 * Shows a message's files one at a time in a modal, with a bar of tools, arrows and a strip of
 * small pictures. `Slides` holds the state: which file is current, whether the bars are hidden and
 * whether the picture is zoomed. Arrows, keys, swipes and picture gestures all move on through
 * `go`, while the strip sets the index directly. The current slide and its two neighbours are
 * mounted together, so the next one is there before the move. Picture gestures live outside React
 * in `watchViewerGestures`, which works on the elements and reports back through callbacks.
 */
import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import {
  type KeyboardEvent,
  type PointerEvent,
  useCallback,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { useKeptFocus } from '#web/foundation/ui/use-kept-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { isPictureSlide } from '../public/file-groups.ts';
import { type ViewerGestures, watchViewerGestures } from './gestures.ts';
import { Slide } from './slide.tsx';
import { Strip } from './strip.tsx';
import { FileTools } from './tools.tsx';
import style from './viewer.module.css';

export type FileViewerProps = {
  files: readonly FileInfo[];
  /** The place of the file to begin with. */
  start: number;
  onClose: () => void;
};

/** Files over the whole window, one at a time. */
export function Viewer({ files: given, start, onClose }: FileViewerProps) {
  const labelId = useId();
  // As the person opened it: messages change underneath.
  const [files] = useState(given);
  return (
    <Modal open onDismiss={onClose} labelledBy={labelId} className={style.viewer}>
      <Slides {...{ files, start, onClose, labelId }} />
    </Modal>
  );
}

const ZOOM_STEP = 1.5;
/**
 * A finger must go further than this; exactly 50 pixels is still a tap.
 */
const SWIPE_PX = 50;

function Slides({ files, start, onClose, labelId }: FileViewerProps & { labelId: string }) {
  const total = files.length;
  const hasMany = total > 1;
  const [index, setIndex] = useState(start);
  const [isBare, setBare] = useState(false);
  const [isZoomed, setZoomed] = useState(false);
  // Goes round at both ends. Adding `total` keeps the remainder from being negative: of 3 files, a
  // step of -1 from 0 gives (0 - 1 + 3) % 3 = 2. The updater form lets quick presses add up.
  const go = (step: number) => setIndex((now) => (now + step + total) % total);
  const file = files[index];
  const isPicture = file !== undefined && isPictureSlide(file);

  const content = useRef<HTMLDivElement>(null);
  // Some options are functions because the watcher is set up once and has to ask for the present
  // value each time.
  const { gestures, stage, track, backdrop } = useGestures({
    isPicture: () => isPicture,
    hasMany: () => hasMany,
    go,
    close: onClose,
    toggleBars: () => setBare((was) => !was),
    onZoom: setZoomed,
  });
  /** Each slide comes to its place as a whole picture. */
  const arrive = useCallback(
    (slide: Element | null) => {
      // At the first mount this runs before the layout effect that sets `gestures`, hence the
      // `?.`. The callback must stay the same between renders, or each render would reset the
      // zoom.
      if (slide) gestures.current?.reset();
    },
    [gestures],
  );
  useKeptFocus(content);
  // Pictures are left out because the watcher calls `go` for them itself; both together would move
  // two files on. On a zoomed document a drag does not change the file.
  const swipe = useSwipe((step) => hasMany && !isZoomed && !isPicture && go(step));
  // Comes after the hooks, which must run in the same order at each render. An empty list or a
  // start outside it ends here.
  if (!file) return null;

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { target, currentTarget, key } = event;
    const from = target as HTMLElement;
    // Dialogs that were opened here have keys of their own, and so does the player.
    const isElsewhere =
      from.closest('dialog') !== currentTarget.closest('dialog') || from.closest('[data-player]');
    // Keys with Alt, Ctrl or Meta stay with the browser, such as Ctrl and + for the zoom of the
    // page.
    if (isElsewhere || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    const action = keyAction(key, { isPicture, hasMany });
    if (!action) return;
    // Called once an action is found, so all other keys, Tab and Escape among them, keep their
    // usual effect.
    event.preventDefault();
    if ('step' in action) go(action.step);
    else gestures.current?.zoomBy(action.zoom);
  }

  // A single file has no neighbours: its three places would all show the same one.
  const places = hasMany ? ([-1, 0, 1] as const) : ([0] as const);
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keys of the whole viewer
    <div
      ref={content}
      tabIndex={-1}
      className={classes(style.content, isBare && style.bare)}
      onKeyDown={onKeyDown}
    >
      <span id={labelId} hidden>
        {translate('{name}, {n} of {total}', { name: file.name, n: index + 1, total })}
      </span>
      <div ref={backdrop} className={style.backdrop} />
      <header className={style.bar} inert={isBare}>
        <IconButton
          label={translate('Close')}
          title={translate('Close (Esc)')}
          icon={<X />}
          onClick={onClose}
        />
        <h2 className={text.clip} dir="auto" title={file.name}>
          {file.name}
        </h2>
        {hasMany && (
          <span role="status" className={style.count}>
            {translate('{n} of {total}', { n: index + 1, total })}
          </span>
        )}
        <FileTools file={file} files={files} onClose={onClose} />
      </header>
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- arrows and keys do the same */}
      <div ref={stage} className={style.stage} {...swipe}>
        <div ref={track} className={style.track}>
          {places.map((place) => {
            // The same going round as in `go`: at index 0 of 3 files, the place -1 shows file 2
            // and the place 1 shows file 1.
            const at = (index + place + total) % total;
            const shown = files[at];
            if (!shown) return null;
            // Of two files, the previous one is also the next one.
            const key = total > 2 ? shown.id : `${place} ${shown.id}`;
            // `data-place` is more than a hook for styles: `useGestures` finds the current picture
            // by `data-place="0"` and the `data-picture` that `Slide` sets. Change them together.
            // `arrive` goes to the middle slide alone, so React calls it when another slide takes
            // that place.
            return (
              <div
                key={key}
                ref={place === 0 ? arrive : undefined}
                className={style.slide}
                data-place={place}
              >
                <Slide file={shown} isHere={place === 0} isZoomed={isZoomed} onZoom={setZoomed} />
              </div>
            );
          })}
        </div>
        {hasMany && (
          <div className={style.arrows} inert={isBare}>
            <IconButton label={translate('Previous')} icon={<ChevronLeft />} onClick={() => go(-1)} />
            <IconButton label={translate('Next')} icon={<ChevronRight />} onClick={() => go(1)} />
          </div>
        )}
      </div>
      {hasMany && <Strip files={files} index={index} isHidden={isBare} onPick={setIndex} />}
    </div>
  );
}

type KeyAction = { step: 1 | -1 } | { /** 0: the whole picture. */ zoom: number };

/**
 * Gives undefined for a key that means nothing here, and the caller then leaves it alone. Arrows
 * need a second file, zoom keys need a picture.
 */
function keyAction(key: string, on: { isPicture: boolean; hasMany: boolean }): KeyAction | undefined {
  if (on.hasMany && key === 'ArrowRight') return { step: 1 };
  if (on.hasMany && key === 'ArrowLeft') return { step: -1 };
  if (!on.isPicture) return undefined;
  // On many keyboards + is Shift and =, so the bare key counts too.
  if (key === '+' || key === '=') return { zoom: ZOOM_STEP };
  // The inverse of the step in, so + and then - comes back to the same size: 1.5 × 1/1.5 = 1.
  if (key === '-') return { zoom: 1 / ZOOM_STEP };
  return key === '0' ? { zoom: 0 } : undefined;
}

function useGestures(options: Parameters<typeof watchViewerGestures>[1]) {
  const gestures = useRef<ViewerGestures>(null);
  const stage = useRef<HTMLDivElement>(null);
  const track = useRef<HTMLDivElement>(null);
  const backdrop = useRef<HTMLDivElement>(null);
  // Reads the options of the latest render, although the effect below runs once. Passing `options`
  // itself would leave the watcher with the index and the file count of the first render.
  const now = useEffectEvent(() => options);
  useLayoutEffect(() => {
    if (!stage.current || !track.current || !backdrop.current) return undefined;
    const watching = watchViewerGestures(
      {
        stage: stage.current,
        track: track.current,
        backdrop: backdrop.current,
        // Looked up at each call, since another slide may be in the middle by then; null when that
        // slide has no picture.
        picture: () => stage.current?.querySelector<HTMLElement>('[data-place="0"] [data-picture]') ?? null,
      },
      {
        isPicture: () => now().isPicture(),
        hasMany: () => now().hasMany(),
        go: (step) => now().go(step),
        close: () => now().close(),
        toggleBars: () => now().toggleBars(),
        onZoom: (zoomed) => now().onZoom(zoomed),
      },
    );
    gestures.current = watching;
    return () => watching.stop();
  }, []);
  return { gestures, stage, track, backdrop };
}

/** Fingers and pens move on from videos and documents too; pictures have gestures of their own. */
function useSwipe(onSwipe: (step: 1 | -1) => void) {
  // Where the finger came down; null when no swipe is under way.
  const startX = useRef<number>(null);
  return {
    onPointerDown: ({ isPrimary, pointerType, clientX, target }: PointerEvent) => {
      // Whoever drags along a film's line means its time.
      const isOnLine = target instanceof Element && target.closest('[role="slider"]');
      // Set at each press, so a second finger, a mouse or a press on a slider clears what an
      // earlier one left.
      startX.current = isPrimary && pointerType !== 'mouse' && !isOnLine ? clientX : null;
    },
    onPointerUp: ({ isPrimary, clientX }: PointerEvent) => {
      if (startX.current === null || !isPrimary) return;
      // Left is negative and means the next file: down at 300 and up at 240 gives -60, so a step
      // of 1. Up at 260 gives -40 and nothing happens.
      const way = clientX - startX.current;
      startX.current = null;
      if (Math.abs(way) > SWIPE_PX) onSwipe(way < 0 ? 1 : -1);
    },
    // The browser took the touch over, for scrolling perhaps, so its end must not count as a
    // swipe.
    onPointerCancel: () => {
      startX.current = null;
    },
  };
}
