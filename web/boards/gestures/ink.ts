/** Drawing with a pen, a highlighter or a marker. Whoever rests at the end of a stroke gets a straight line or shape. */

import { type RecognisedShape, recognisedShapeBox, recogniseShape } from '#shared/boards/ink/shapes.ts';
import { makeSteadier, softenPressure } from '#shared/boards/ink/steadier.ts';
import { inkTolerance, newStroke, pointsOf } from '#shared/boards/ink/stroke.ts';
import { type Box, union, widened } from '#shared/boards/item-geometry.ts';
import { drawInk } from '#shared/boards/paint/paint-ink.ts';
import { drawItem } from '#shared/boards/paint/paint-item.ts';
import { tenth } from '#shared/boards/placing.ts';
import type { BoardItem, BoardOp } from '#shared/records/boards.ts';
import type { InkTool } from '#shared/vocabulary/boards.ts';
import {
  coalescedSamples,
  neatWritingOn,
  type PointerSample,
  pointerSample,
  predictedSamples,
} from '../input/pointers.ts';
import { clientPoint, type Desk, type Gesture } from './gesture.ts';
import { nextZ, ownItem, shapeWidth } from './new-items.ts';

const NEAT_HOLD_MS = 650;
/** Moving farther undoes what the hold made, in screen pixels. */
const NEAT_HOLD_SLOP = 10;
/** Moving farther is no rest. */
const REST_SLOP = 4;
/** Longer strokes go on as another item. */
const LONGEST_STROKE = 1900;
const FEWEST_FOR_SHAPE = 8;

/**
 * Steadied points gather in `builder`, and others are told of them under `liveId` as they come.
 * Zoom, colour and width are read once here, so changing the tool in mid-stroke does not alter the
 * stroke. One press may commit several items.
 */
export function startInk(desk: Desk, event: PointerEvent, tool: InkTool): Gesture {
  const { store } = desk;
  const { pointerId, pointerType } = event;
  const { z } = desk.view();
  const { colour } = desk.tool();
  const width = desk.tool().width || 4;
  // The highlighter is left out even when neat writing is on: its strokes are not straightened and
  // its pressure is not softened.
  const neat = neatWritingOn() && tool !== 'highlighter';
  const steadier = makeSteadier(z, neat);
  const pageId = store.getState().pageId ?? '';

  let builder = newStroke();
  let liveId = crypto.randomUUID();
  // How much of `builder` has been told already; `tellNew` sends what lies beyond it.
  let toldPoints = 0;
  let last: PointerSample = pointerSample(event);
  let ahead: PointerSample[] = [];
  let heldAt = clientPoint(event);
  let hold: ReturnType<typeof setTimeout> | undefined;
  let snap: RecognisedShape | null = null;

  const pressureOf = ({ pressure }: PointerSample) => {
    if (pointerType === 'mouse') return 0.5;
    return neat ? softenPressure(pressure) : pressure;
  };
  const tell = (points: number[], done: boolean) =>
    store.inkLive({ id: liveId, pageId, tool, colour, width, points, done });
  const tellNew = () => {
    if (builder.length === toldPoints) return;
    tell(builder.since(toldPoints), false);
    toldPoints = builder.length;
  };
  // Grows around the raw samples of the whole press, and is kept when a long stroke is split.
  let reach: Box | undefined;
  const add = (sample: PointerSample) => {
    const { x, y } = desk.boardPoint(sample);
    const spot = { x, y, w: 0, h: 0 };
    reach = reach ? union(reach, spot) : spot;
    const steady = steadier.add(x, y, pressureOf(sample));
    if (steady) builder.add(steady.x, steady.y, steady.p);
  };
  // Once `tell([], true)` has closed an id, what follows goes out under a new one, from its first
  // point on.
  const begin = () => {
    liveId = crypto.randomUUID();
    toldPoints = 0;
  };
  // Starts the wait afresh. Trembling within REST_SLOP of `heldAt` does not call this, so the
  // timer can run out.
  const rest = (at: { x: number; y: number }) => {
    heldAt = at;
    clearTimeout(hold);
    hold = setTimeout(straighten, NEAT_HOLD_MS);
  };

  function straighten(): void {
    if (!neat || snap || builder.length < FEWEST_FOR_SHAPE) return;
    // The second argument is one screen pixel in board units, 0.5 at zoom 2. If nothing is
    // recognised, the stroke simply goes on.
    snap = recogniseShape(builder.snapshot(), 1 / z);
    if (!snap) return;
    // The live stroke ends here for others; the shape reaches them when `end` commits it.
    tell([], true);
    desk.redraw();
  }

  const shapeItem = (found: RecognisedShape): BoardItem => {
    const { shape, ...box } = recognisedShapeBox(found);
    const data = { shape, colour, fill: null, width: shapeWidth(width), text: '' };
    return { ...ownItem(store, 'shape', box, nextZ(store), data), pageId };
  };

  function keep(): void {
    // A dot.
    if (builder.length === 1) {
      // One point is three numbers, which the filter below would drop. A second point 0.1 to the
      // right makes it a stroke.
      const [x = 0, y = 0, pressure] = builder.snapshot();
      builder.add(x + 0.1, y, pressure);
    }
    // Read once, before anything is committed; later parts count up from it and so lie above
    // earlier ones.
    const firstZ = nextZ(store);
    const parts = builder.finishParts(inkTolerance(z)).filter((part) => part.length > 3);
    const ops = parts.map((part, index): BoardOp => {
      // Others see the stroke under this id already.
      const id = index === 0 ? liveId : undefined;
      return { type: 'add', item: inkItem(part, firstZ + index, id) };
    });
    tellNew();
    tell([], true);
    store.commit(ops);
  }

  function inkItem(part: number[], itemZ: number, id?: string): BoardItem {
    const points = pointsOf(part);
    const x = tenth(Math.min(...points.map((point) => point.x)));
    const y = tenth(Math.min(...points.map((point) => point.y)));
    // A dot is 0.1 wide and 0 high, yet gets a box of 1 by 1.
    const w = Math.max(1, tenth(Math.max(...points.map((point) => point.x)) - x));
    const h = Math.max(1, tenth(Math.max(...points.map((point) => point.y)) - y));
    // Points are stored from the corner of the box, so the box alone says where the stroke lies.
    const own = points.flatMap((point) => [tenth(point.x - x), tenth(point.y - y), point.p]);
    const data = { tool, colour, width, points: own };
    // The host may have turned the page since.
    return { ...ownItem(store, 'ink', { x, y, w, h, rot: 0 }, itemZ, data, id), pageId };
  }

  store.clearSelection();
  add(last);
  tellNew();
  rest(heldAt);

  return {
    kind: 'ink',
    pointerId,
    pointerType,
    move: (event) => {
      const at = clientPoint(event);
      const away = Math.hypot(at.x - heldAt.x, at.y - heldAt.y);
      // Within the slop the shape stays and the samples are ignored. Beyond it the freehand stroke
      // returns under a new live id, and `tellNew` below sends all of it again.
      if (snap) {
        if (away <= NEAT_HOLD_SLOP) return;
        snap = null;
        begin();
        heldAt = at;
      }
      const samples = coalescedSamples(event);
      samples.forEach(add);
      last = samples.at(-1) ?? last;
      ahead = predictedSamples(event);
      if (away > REST_SLOP) rest(at);
      if (builder.length >= LONGEST_STROKE) {
        // The last point also opens the next item, so that no gap shows between the two.
        const [x = 0, y = 0, pressure] = builder.since(builder.length - 1);
        keep();
        builder = newStroke();
        builder.add(x, y, pressure);
        begin();
      }
      tellNew();
      desk.redraw();
    },
    end: (isCancelled) => {
      clearTimeout(hold);
      // A cancelled touch leaves nothing of what is not yet committed, whereas a cancelled pen or
      // mouse stroke is kept like a finished one.
      if (isCancelled && pointerType === 'touch') tell([], true);
      else if (snap) store.commit([{ type: 'add', item: shapeItem(snap) }]);
      else {
        // The steadier may have held the last sample back; adding it raw lets the stroke end where
        // the pointer did.
        const { x, y } = desk.boardPoint(last);
        builder.add(x, y, pressureOf(last));
        keep();
      }
    },
    drop: () => {
      clearTimeout(hold);
      tell([], true);
    },
    // The tip runs a little ahead.
    reach: () => widened(reach ?? { x: 0, y: 0, w: 0, h: 0 }, width * 2 + 60 / z),
    draw: (paper) => {
      if (snap) {
        drawItem(paper, shapeItem(snap), { dark: desk.isDark() });
        return;
      }
      // The raw last sample and the predicted ones are just painted, never added to `builder`.
      const tip = [last, ...ahead].flatMap((sample) => {
        const { x, y } = desk.boardPoint(sample);
        return [x, y, pressureOf(sample)];
      });
      drawInk(paper, tool, colour, width, [...builder.snapshot(), ...tip], 0, 0, desk.isDark());
    },
  };
}
