/*
 * Shows the file, board or screen that somebody presents in a call, with the controls that fit.
 * The call record says what is shown and on which page. PresentedFile reports its page count back
 * through onPages, and page turns leave through the calls store. A board stands alone, while files
 * and screens sit in Zoomable, which tells the stage whether they are zoomed. Drawing turns off
 * zooming and tapping, so that a stroke is not taken for either.
 */
import { ChevronLeft, ChevronRight, Pencil } from 'lucide-react';
import {
  type PointerEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import type { Call } from '#shared/records/calls.ts';
import { useStageZoom } from '#web/files/public/slides/stage-zoom.ts';
import { isWriting } from '#web/foundation/is-writing.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { showControls, toggleControls } from '../screen/controls-visibility.ts';
import type { CallTileData } from '../screen/layout.ts';
import { calls } from '../store/calls.ts';
import { askedPage } from '../store/presenting.ts';
import { callBoards } from './boards.ts';
import { CallInkBar, DEFAULT_INK, type Ink } from './ink-bar.tsx';
import style from './present-stage.module.css';
import { PresentedFile } from './presented-file.tsx';
import { ReadyCard, RemoteScreenVideo } from './shared-screen.tsx';

/** A tap is short, and stays where it began. */
const TAP = { pixels: 8, ms: 350 };
/**
 * A key that is not listed gives undefined, and usePageKeys then leaves it to the browser.
 */
const PAGE_KEYS: Readonly<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  PageDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageUp: -1,
};

type CallPresentStageProps = { call: Call; presenter: Pick<CallTileData, 'identity' | 'name' | 'isLocal'> };

/** What everybody sees while somebody presents. */
export function CallPresentStage({
  call,
  presenter: { identity, name, isLocal: mine },
}: CallPresentStageProps) {
  const { presenting } = call;
  // At most one of fileId and Board is set. With neither, the stage shows a shared screen.
  const fileId = presenting?.kind === 'file' ? presenting.fileId : undefined;
  const Board = presenting?.kind === 'board' ? callBoards.Board : undefined;
  // State rather than a ref: setting it renders again, and that is how Zoomable gets the element
  // once it is mounted.
  const [stage, setStage] = useState<HTMLElement | null>(null);
  const [ink, setInk] = useState<Ink>(DEFAULT_INK);
  /** The file on which one draws: on another one the tools are put away. Null once they were put away by hand. */
  const [drawnOn, setDrawnOn] = useState<string | null>();
  // Compares file ids, so when another file is presented the tools go without any reset.
  const isDrawing = mine && fileId !== undefined && drawnOn === fileId && calls.canDraw();

  const asked = useStore(askedPage);
  // The presenter's own asked page comes before the record, so their view need not wait for it.
  // Everybody else follows the record, and without a page there it is the first.
  const page = (mine ? asked : null) ?? presenting?.page ?? 0;
  // Kept together with its file: a count of 12 for one file must not limit the next, whose own
  // count is still unknown.
  const [counted, setCounted] = useState<{ fileId: string; pages: number }>();
  const pages = presenting?.pages ?? (counted?.fileId === fileId ? counted?.pages : undefined);
  const onPages = useCallback((fileId: string, pages: number) => setCounted({ fileId, pages }), []);
  // The last page counted from 0, so 12 pages give 11. While the count is unknown there is no
  // upper limit.
  const last = pages ? pages - 1 : Number.POSITIVE_INFINITY;

  const [isZoomed, setZoomed] = useState(false);
  // Only the change matters: a new number alters what Zoomable gets as shown, and that resets the
  // zoom.
  const [resets, setResets] = useState(0);

  // Keeps the page in range and skips turns that lead nowhere. With 12 pages, 12 becomes 11 and -1
  // becomes 0, and if that is the page already shown, nothing is sent.
  const turnTo = (wanted: number) => {
    const next = Math.max(0, Math.min(last, wanted));
    if (next !== page) void calls.turnPage(next);
  };
  // Steps from a page that exists. If the page were 14 with 11 as the last, going back leads to
  // 10; from 14 it would give 13, cut to 11, and seem to do nothing.
  usePageKeys(mine && fileId !== undefined, (step) => turnTo(Math.min(page, last) + step));
  const tap = useTap(toggleControls);
  // Null differs from the undefined at the start: it makes the Draw button take the focus when it
  // comes back. The callback is stable, so useEscape need not listen anew at each render.
  const putAway = useCallback(() => setDrawnOn(null), []);
  useEscape(isDrawing, putAway);

  return (
    <section className={style.presenting}>
      <div className={style.label}>
        <p role="status">
          {mine ? translate("You're presenting") : translate('{name} is presenting', { name })}
        </p>
        {fileId !== undefined && pages !== undefined && pages > 1 && (
          <PageBar page={Math.min(page, last)} pages={pages} onTurn={mine ? turnTo : undefined} />
        )}
        {isDrawing ? (
          <CallInkBar
            ink={ink}
            onInk={setInk}
            onClear={() => calls.mark({ t: 'clear', slide: Math.min(page, last) })}
            onDone={putAway}
          />
        ) : (
          <span className={style.actions}>
            {mine && fileId !== undefined && calls.canDraw() && (
              <Button
                variant="secondary"
                size="sm"
                icon={<Pencil />}
                autoFocus={drawnOn === null}
                aria-label={translate('Draw on the page')}
                onClick={() => setDrawnOn(fileId)}
              >
                {translate('Draw|pen')}
              </Button>
            )}
            {isZoomed && (
              <Button variant="secondary" size="sm" onClick={() => setResets(resets + 1)}>
                {translate('Reset zoom')}
              </Button>
            )}
            {mine && (
              <Button variant="secondary" size="sm" onClick={() => void calls.stopPresenting()}>
                {translate('Stop presenting')}
              </Button>
            )}
          </span>
        )}
      </div>
      <div ref={setStage} className={style.stage} {...(!isDrawing && !Board && tap)}>
        {Board && presenting ? (
          <Board presenting={presenting} mine={mine} />
        ) : (
          <Zoomable
            stage={stage}
            isOn={!isDrawing}
            shown={[identity, fileId, page, resets].join(' ')}
            onZoomed={setZoomed}
          >
            {(closeness) =>
              fileId !== undefined ? (
                <PresentedFile
                  key={fileId}
                  callId={call.id}
                  fileId={fileId}
                  page={page}
                  ink={isDrawing ? ink : null}
                  closeness={closeness}
                  onPages={onPages}
                />
              ) : mine ? (
                <ReadyCard title={translate('You are sharing your screen')} />
              ) : (
                <RemoteScreenVideo identity={identity} />
              )
            }
          </Zoomable>
        )}
      </div>
    </section>
  );
}

type ZoomableProps = {
  stage: HTMLElement | null;
  isOn: boolean;
  /** When it changes, the whole shows again. */
  shown: string;
  onZoomed: (isZoomed: boolean) => void;
  /**
   * A function, because the closeness is known only inside Zoomable.
   */
  children: (closeness: number) => ReactNode;
};

/** Apart from the stage around it: it draws itself anew at every movement. */
function Zoomable({ stage, isOn, shown, onZoomed, children }: ZoomableProps) {
  const { view, reset, style: zoomed, closeness } = useStageZoom(stage, isOn);
  const isZoomed = view !== null;
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- something else shows whole again
  useEffect(() => reset(), [reset, shown]);
  // Reports only the change between whole and zoomed, which spares the stage a render at every
  // movement. The cleanup reports false, or "Reset zoom" would stay when a board takes this place.
  useEffect(() => {
    onZoomed(isZoomed);
    return () => onZoomed(false);
  }, [isZoomed, onZoomed]);
  return (
    <div className={style.layer} style={zoomed}>
      {children(closeness)}
    </div>
  );
}

/**
 * Pages count from 0 here and from 1 in the words: page 0 of 12 reads "Page 1 of 12". Without
 * onTurn only the words show.
 */
type PageBarProps = { page: number; pages: number; onTurn: ((page: number) => void) | undefined };

/** Only whoever presents turns the pages. */
function PageBar({ page, pages, onTurn }: PageBarProps) {
  return (
    <span className={style.pages}>
      {onTurn && (
        <IconButton
          size="sm"
          label={translate('Previous page')}
          icon={<ChevronLeft className="icon-flip" />}
          disabled={page === 0}
          onClick={() => onTurn(page - 1)}
        />
      )}
      <span role="status">{translate('Page {n} of {of}', { n: page + 1, of: pages })}</span>
      {onTurn && (
        <IconButton
          size="sm"
          label={translate('Next page')}
          icon={<ChevronRight className="icon-flip" />}
          disabled={page === pages - 1}
          onClick={() => onTurn(page + 1)}
        />
      )}
    </span>
  );
}

/** Over the call, which is a dialog itself. */
const hasSheet = () => document.querySelector('dialog[open] dialog[open]') !== null;

function usePageKeys(isOn: boolean, turn: (step: 1 | -1) => void): void {
  // An effect event sees the latest isOn and turn, so the listener is added once and still steps
  // from the current page.
  const press = useEffectEvent((event: KeyboardEvent) => {
    // Comes before the checks, so that any key brings the controls back, also for those who only
    // watch.
    showControls();
    const step = PAGE_KEYS[event.key];
    const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
    // In an open sheet the arrows lead to its choices.
    if (!isOn || !step || isShortcut || event.defaultPrevented || hasSheet() || isWriting(event.target))
      return;
    // Keeps the browser from scrolling with the same key.
    event.preventDefault();
    turn(step);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    addEventListener('keydown', listener);
    return () => removeEventListener('keydown', listener);
  }, []);
}

/** Puts the tools away; only the next press makes the call small. */
function useEscape(isOn: boolean, leave: () => void): void {
  useEffect(() => {
    if (!isOn) return undefined;
    const listener = (event: KeyboardEvent) => {
      // While a sheet is open, Escape is left to that sheet.
      if (event.key !== 'Escape' || hasSheet()) return;
      event.preventDefault();
      // Caught on the way down, the press reaches no listener further in, so one Escape does one
      // thing.
      event.stopPropagation();
      leave();
    };
    // Before the dialog around it.
    addEventListener('keydown', listener, { capture: true });
    return () => removeEventListener('keydown', listener, { capture: true });
  }, [isOn, leave]);
}

function useTap(onTap: () => void) {
  const pressed = useRef<{ x: number; y: number; at: number } | null>(null);
  return {
    onPointerDown: ({ clientX: x, clientY: y, timeStamp: at }: PointerEvent) => {
      pressed.current = { x, y, at };
    },
    onPointerUp: ({ clientX, clientY, timeStamp }: PointerEvent) => {
      const { x, y, at } = pressed.current ?? { x: 0, y: 0, at: 0 };
      // Both limits must hold. A press of 200 ms that ends 3 pixels across and 4 down has moved 5
      // and is a tap; 6 and 6 make about 8.5, which is a drag.
      if (timeStamp - at < TAP.ms && Math.hypot(clientX - x, clientY - y) < TAP.pixels) onTap();
    },
  };
}
