/** The canvas between the page and one's own line: what the others do right now. */
import { type Box, meets, union, widened } from '#shared/boards/item-geometry.ts';
import type { LivePresence } from '#shared/boards/paint/paint-presence.ts';
import { boxOnScreen } from '#shared/boards/view.ts';
import type { BoardStoreState } from '../store/state.ts';

/** Names stand beside pointers, in screen pixels. */
const AROUND_POINTER = 260;

/** Those in sight. Whoever follows somebody and wants only their work sees nobody else. */
export function othersOf(
  { live, pageId, viewport, following, onlyTheirs }: BoardStoreState,
  { w, h }: { w: number; h: number },
): LivePresence {
  const { x, y, z } = viewport;
  const shown = { x, y, w: w / z, h: h / z };
  const isShown = (personId: string, page: string, box: Box) =>
    page === pageId && (!following || !onlyTheirs || personId === following) && meets(box, shown);
  const isPointerShown = ([personId, cursor]: [string, { pageId: string; x: number; y: number }]) =>
    isShown(personId, cursor.pageId, widened({ ...cursor, w: 0, h: 0 }, AROUND_POINTER / z));
  return {
    cursors: new Map([...live.cursors].filter(isPointerShown)),
    inks: new Map(
      [...live.inks].filter(([, ink]) => !ink.done && isShown(ink.personId, ink.pageId, reachOfInk(ink))),
    ),
  };
}

const reachOfInk = ({ points, width }: { points: readonly number[]; width: number }): Box =>
  widened(boundsOfPoints(points), width * 2);

/** What they cover of the screen; null when nobody does anything. */
export function reachOfOthers(
  { cursors, inks }: LivePresence,
  view: BoardStoreState['viewport'],
): Box | null {
  const boxes = [
    ...Array.from(cursors.values(), ({ x, y }) =>
      widened(boxOnScreen(view, { x, y, w: 0, h: 0 }), AROUND_POINTER),
    ),
    ...Array.from(inks.values(), (ink) => boxOnScreen(view, reachOfInk(ink))),
  ];
  return boxes.length > 0 ? boxes.reduce(union) : null;
}

function boundsOfPoints(points: readonly number[]): Box {
  let [left, top, right, bottom] = [
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ];
  for (let index = 0; index + 1 < points.length; index += 3) {
    const [x = 0, y = 0] = [points[index], points[index + 1]];
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return right < left ? { x: 0, y: 0, w: 0, h: 0 } : { x: left, y: top, w: right - left, h: bottom - top };
}
