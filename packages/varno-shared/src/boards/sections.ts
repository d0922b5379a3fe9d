/** The labelled frames of a page: on a phone, one looks at them one by one. */
import type { BoardItem, ItemOf } from '../records/boards.ts';
import { type Box, itemBounds, itemsBounds } from './item-geometry.ts';
import { fitViewport, type Insets, NO_INSETS, type Viewport } from './view.ts';

export type BoardSection = { id: string; label: string; box: Box };

const LONGEST_LABEL = 28;

export function frameSections(items: Iterable<BoardItem>): BoardSection[] {
  const all = [...items].filter(({ deleted }) => !deleted);
  return inReadingOrder(all.filter((item) => item.kind === 'frame')).flatMap(({ frame, box }) => {
    const label = frame.data.label.replace(/\s+·\s+\d+$/, '').trim() || firstTextIn(all, frame.id);
    if (!label) return [];
    const short = label.length > LONGEST_LABEL ? `${label.slice(0, LONGEST_LABEL - 1).trimEnd()}…` : label;
    return { id: frame.id, label: short, box };
  });
}

function firstTextIn(items: readonly BoardItem[], frameId: string): string {
  const texts = items.filter((item) => item.kind === 'text' && item.groupId === frameId);
  const [lowest] = texts.toSorted((a, b) => a.z - b.z);
  return lowest?.kind === 'text' ? lowest.data.text.replace(/\s+/g, ' ').trim() : '';
}

type Placed = { frame: ItemOf<'frame'>; box: Box };

/** Row by row. A frame belongs to a row when its top is above the middle of the row's first one. */
function inReadingOrder(frames: readonly ItemOf<'frame'>[]): Placed[] {
  const placed = frames
    .map((frame) => ({ frame, box: itemBounds(frame) }))
    .toSorted((a, b) => a.box.y - b.box.y || a.box.x - b.box.x);
  const rows: Placed[][] = [];
  for (const one of placed) {
    const row = rows.at(-1);
    const first = row?.[0]?.box;
    if (row && first && one.box.y < first.y + first.h / 2) row.push(one);
    else rows.push([one]);
  }
  return rows.flatMap((row) => row.toSorted((a, b) => a.box.x - b.box.x));
}

/** Shows everything, or on a narrow screen, where that would be too small to read, the first section. */
export function fitBoardView(
  items: Iterable<BoardItem>,
  width: number,
  height: number,
  {
    insets = NO_INSETS,
    smallestZoom,
    narrow,
    readableZoom,
  }: { insets?: Insets; smallestZoom: number; narrow: boolean; readableZoom: number },
): { vp: Viewport; section: string | null } | null {
  const all = [...items];
  const box = itemsBounds(all);
  if (!box || !(width > 0 && height > 0)) return null;
  const vp = fitViewport(box, width, height, insets, smallestZoom, 1);
  if (!narrow || vp.z >= readableZoom) return { vp, section: null };
  for (const { id, box } of frameSections(all)) {
    const close = fitViewport(box, width, height, insets, smallestZoom, 1, 'top');
    if (close.z >= readableZoom) return { vp: close, section: id };
  }
  return { vp, section: null };
}
