/*
 * Lets a person draw on a screenshot and hands the strokes back, not a finished picture. The
 * dialog decodes the blob into a bitmap and holds the list of strokes; `DrawingSurface` turns
 * pointer events into changes of that list, and each change paints the whole canvas anew. Strokes
 * are kept in pixels of the screenshot, so they fit it whatever size it is shown at. The caller
 * learns of them through `onDone`.
 */
import { Eraser, Undo2 } from 'lucide-react';
import { type PointerEvent, useEffect, useId, useRef, useState } from 'react';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './report.module.css';
import { drawReportMarks, type Point, type Stroke } from './report-marks.ts';

type ReportMarkupDialogProps = {
  screenshot: Blob;
  /** Drawn before. */
  strokes: readonly Stroke[];
  onDone: (strokes: readonly Stroke[]) => void;
  onCancel: () => void;
};

/** The screenshot on the whole screen, to draw on. */
export function ReportMarkupDialog({
  screenshot,
  strokes: before,
  onDone,
  onCancel,
}: ReportMarkupDialogProps) {
  const labelId = useId();
  // A working copy: Undo and Clear change it alone, and Cancel leaves the caller's strokes as they
  // were.
  const [strokes, setStrokes] = useState(before);
  const { picture, failed } = useDecoded(screenshot);
  const isEmpty = strokes.length === 0;
  return (
    <Modal open onDismiss={onCancel} labelledBy={labelId} className={style.markup}>
      <span id={labelId} hidden>
        {translate('Mark the problem')}
      </span>
      <header>
        <Button variant="ghost" onClick={onCancel}>
          {translate('Cancel')}
        </Button>
        <h2 className={text.clip}>{translate('Circle the problem')}</h2>
        <IconButton
          label={translate('Undo')}
          icon={<Undo2 className="icon-flip" />}
          disabled={isEmpty}
          onClick={() => setStrokes(strokes.slice(0, -1))}
        />
        <IconButton
          label={translate('Clear the marks')}
          title={translate('Clear')}
          icon={<Eraser />}
          disabled={isEmpty}
          onClick={() => setStrokes([])}
        />
        <Button onClick={() => onDone(strokes)}>{translate('Done|button')}</Button>
      </header>
      <div className={style.stage}>
        {picture && <DrawingSurface {...{ picture, strokes }} onChange={setStrokes} />}
        {failed && (
          <Notice kind="error">
            {translate('The marks could not be added. Send the screenshot as it is, or try again.')}
          </Notice>
        )}
      </div>
      <p className={text.muted}>{translate('Draw with your finger to circle or point at the problem.')}</p>
    </Modal>
  );
}

function useDecoded(screenshot: Blob): { picture: ImageBitmap | null; failed: boolean } {
  const [picture, setPicture] = useState<ImageBitmap | null>(null);
  const [failed, setFailed] = useState(false);
  useEffect(() => {
    const decoding = createImageBitmap(screenshot);
    decoding.then(setPicture, () => setFailed(true));
    return () => {
      // Goes through the promise, so that a bitmap is released even if its decoding ends after the
      // cleanup. The empty handler keeps a failed decoding from being reported as an unhandled
      // rejection here.
      decoding.then(
        (decoded) => decoded.close(),
        () => {},
      );
    };
  }, [screenshot]);
  return { picture, failed };
}

type DrawingSurfaceProps = {
  picture: ImageBitmap;
  strokes: readonly Stroke[];
  /**
   * Takes a function of the present strokes, not a new list: several pointer events may come
   * before the next render, and none may overwrite another's points.
   */
  onChange: (change: (strokes: readonly Stroke[]) => readonly Stroke[]) => void;
};

function DrawingSurface({ picture, strokes, onChange }: DrawingSurfaceProps) {
  const { width, height } = picture;
  const canvas = useRef<HTMLCanvasElement>(null);
  /** The finger, pen or mouse whose stroke is under way. */
  const drawing = useRef<number | null>(null);
  // Paints the screenshot over everything and then the strokes, so an undone stroke vanishes
  // without being erased.
  useEffect(() => {
    const surface = canvas.current?.getContext('2d');
    if (surface) drawReportMarks(surface, picture, width, height, strokes);
  }, [picture, width, height, strokes]);

  // From the page to pixels of the screenshot: with a box 360 wide that starts at 10, and a
  // picture 1080 wide, `clientX` 130 gives 120 / 360 * 1080 = 360.
  const pointAt = (box: DOMRect, { clientX, clientY }: { clientX: number; clientY: number }): Point => ({
    x: Math.round(((clientX - box.left) / box.width) * width),
    y: Math.round(((clientY - box.top) / box.height) * height),
  });
  const isDrawing = ({ pointerId }: PointerEvent) => pointerId === drawing.current;

  return (
    <canvas
      ref={canvas}
      {...{ width, height }}
      role="img"
      aria-label={translate('The screenshot. Draw on it to mark the problem.')}
      onPointerDown={(event) => {
        // One stroke at a time: a second finger is ignored until the first is lifted. Of a mouse,
        // the main button alone draws.
        if (drawing.current !== null || (event.pointerType === 'mouse' && event.button !== 0)) return;
        drawing.current = event.pointerId;
        // Keeps the events coming when the pointer leaves the canvas. Without it the lifting could
        // be missed, `drawing` would stay set and no new stroke could begin.
        event.currentTarget.setPointerCapture(event.pointerId);
        const first = pointAt(event.currentTarget.getBoundingClientRect(), event);
        // Begins a stroke of a single point; without a move it stays a dot.
        onChange((drawn) => [...drawn, [first]]);
      }}
      onPointerMove={(event) => {
        if (!isDrawing(event)) return;
        const box = event.currentTarget.getBoundingClientRect();
        // The browser may merge several moves into one event. The merged ones keep a fast curve
        // round; where the list is empty, the event itself is the point.
        const between = event.nativeEvent.getCoalescedEvents();
        const points = (between.length > 0 ? between : [event]).map((at) => pointAt(box, at));
        // Replaces the last stroke by a longer copy. The new array is what makes the effect paint
        // again.
        onChange((drawn) => [...drawn.slice(0, -1), [...(drawn.at(-1) ?? []), ...points]]);
      }}
      onPointerUp={(event) => {
        if (isDrawing(event)) drawing.current = null;
      }}
      onPointerCancel={(event) => {
        if (!isDrawing(event)) return;
        drawing.current = null;
        // A cancelled pointer, for instance when the system takes over the gesture, takes its
        // unfinished stroke with it; lifting the pointer keeps it.
        onChange((drawn) => drawn.slice(0, -1));
      }}
    />
  );
}
