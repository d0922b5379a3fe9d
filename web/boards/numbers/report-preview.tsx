/*
 * Draws the first lines of a report onto a canvas with `drawItem` from the shared board code, and
 * puts the remaining line count and the status counts in the caption. The height comes from the
 * lines shown, and canvas, item and aspect ratio are all sized from it.
 */
import { useEffect, useRef } from 'react';
import { drawItem } from '#shared/boards/paint/paint-item.ts';
import {
  REPORT_CARD_WIDTH,
  REPORT_STATUS_LABELS,
  reportCardHeight,
} from '#shared/boards/paint/paint-report.ts';
import { reportRowStatus } from '#shared/boards/reports.ts';
import type { ItemOf, ReportData } from '#shared/records/boards.ts';
import { translate, withDots } from '#web/foundation/words.ts';
import style from './numbers.module.css';

const REPORT_PREVIEW_LINES = 8;
/** Around the card, for its shadow. */
const EDGE = 14;

/** The beginning of a card as it will lie on the board. */
export function ReportPreview({ data }: { data: ReportData }) {
  const ref = useRef<HTMLCanvasElement>(null);
  // The caption still counts over all rows, so only the drawing is cut short.
  const shown = data.rows.slice(0, REPORT_PREVIEW_LINES);
  const height = reportCardHeight(shown.length);
  const [w, h] = [REPORT_CARD_WIDTH + 2 * EDGE, height + 2 * EDGE];
  // Without a dependency list this runs after each render, so the drawing follows any change of
  // `data`.
  useEffect(() => {
    const paper = ref.current?.getContext('2d');
    if (!ref.current || !paper) return;
    const dpr = Math.min(2, window.devicePixelRatio || 1);
    // Setting the size clears the canvas and resets its transform, so the scaling below never adds
    // up over repeated runs.
    ref.current.width = w * dpr;
    ref.current.height = h * dpr;
    paper.scale(dpr, dpr);
    const item: ItemOf<'report'> = {
      id: 'preview',
      pageId: 'preview',
      createdBy: 'preview',
      kind: 'report',
      x: EDGE,
      y: EDGE,
      w: REPORT_CARD_WIDTH,
      h: height,
      rot: 0,
      z: 1,
      groupId: null,
      deleted: false,
      // What has changed is marked on the board alone.
      data: { ...data, rows: shown, history: [] },
    };
    drawItem(paper, item, {}, dpr);
  });
  const more = data.rows.length - shown.length;
  return (
    <figure className={style.preview}>
      <canvas
        ref={ref}
        role="img"
        aria-label={translate('Preview of the card')}
        style={{ aspectRatio: `${w} / ${h}` }}
      />
      <figcaption>
        {more > 0 && <span>{translate('+ {n} more lines on the board', { n: more })}</span>}
        <span>{statusCounts(data)}</span>
      </figcaption>
    </figure>
  );
}

/** "Over 3 · On plan 5", in the order in which the lines come. */
function statusCounts({ rows, status }: ReportData): string {
  // A row without a status becomes an empty array and drops out; `Map.groupBy` then keeps the
  // order of first appearance.
  const found = rows.flatMap((row) => reportRowStatus(row, status) ?? []);
  return withDots(
    Array.from(
      Map.groupBy(found, (one) => one),
      ([one, { length }]) => `${translate(REPORT_STATUS_LABELS[one])} ${length}`,
    ),
  );
}
