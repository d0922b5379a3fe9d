/** Puts cards with numbers on the board, and others into them. Each answers why it could not, or nothing. */
import { validateItem } from '#shared/boards/items.ts';
import { REPORT_CARD_WIDTH, reportCardHeight } from '#shared/boards/paint/paint-report.ts';
import { tenth } from '#shared/boards/placing.ts';
import { extractTable, type ReportSheet, rememberedLayout } from '#shared/boards/reading/report-table.ts';
import { keepSheetSnapshots, withinReportLimit } from '#shared/boards/reports.ts';
import { screenToBoard } from '#shared/boards/view.ts';
import type { BoardItem, ItemOf, ReportData } from '#shared/records/boards.ts';
import { translate, unmarked } from '#web/foundation/words.ts';
import { stageSize } from '../canvas/stage-size.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { CardFields } from './card-fields.tsx';

/** A card whose numbers the reader gets. */
export type ReportCard = ItemOf<'report'> & { data: ReportData };

export const asReportCard = (item: BoardItem | undefined): ReportCard | null =>
  item?.kind === 'report' && !item.deleted && !('locked' in item.data) ? (item as ReportCard) : null;

/** A new card stands here, in screen pixels from the corner of the view. */
const NEW_CARD = { x: 160, y: 120 };

const tooLarge = () => translate('That report is too big or has a value we cannot keep. Try fewer lines.');

/** Without its numbers yet. */
export const newCard = ({ title, asOf, visibility }: CardFields): ReportData => ({
  title: title || unmarked(translate('Numbers')),
  asOf,
  visibility,
  source: { kind: 'upload' },
  columns: [{ name: translate('Line|report'), format: 'text' }],
  rows: [],
  status: null,
  layout: null,
  fileId: null,
  fileName: null,
  history: [],
  kept: [],
});

export function addReportCard(store: BoardStore, data: ReportData): string | null {
  const { viewport, pageId, items, me } = store.getState();
  const { x, y } = screenToBoard(viewport, NEW_CARD.x, NEW_CARD.y);
  let item: BoardItem;
  try {
    item = validateItem({
      id: crypto.randomUUID(),
      pageId,
      kind: 'report',
      x: tenth(x),
      y: tenth(y),
      w: REPORT_CARD_WIDTH,
      h: reportCardHeight(data.rows.length),
      rot: 0,
      z: 1 + items.values().reduce((highest, { z }) => Math.max(highest, z), 0),
      groupId: null,
      createdBy: me?.personId,
      deleted: false,
      data,
    });
  } catch {
    return tooLarge();
  }
  if (!store.commit([{ type: 'add', item }])) {
    return translate('You cannot add numbers to this board right now.');
  }
  store.select([item.id]);
  lookAt(store, item);
  return null;
}

const READABLE_ZOOM = 0.5;
const CLOSE_ZOOM = 0.75;
/** On each side, in screen pixels. */
const SIDE = 16;

/** Where one sees a whole page, a card is a speck. */
function lookAt(store: BoardStore, { x, y, w }: BoardItem): void {
  if (store.getState().viewport.z >= READABLE_ZOOM) return;
  const { width } = stageSize();
  const z = Math.min(CLOSE_ZOOM, (width - 2 * SIDE) / w);
  store.setViewport({ x: x + w / 2 - width / 2 / z, y: y - NEW_CARD.y / z, z });
}

export function updateReportCard(
  store: BoardStore,
  { id, ...card }: ReportCard,
  change: Partial<ReportData>,
): string | null {
  const whole = withinReportLimit({ ...card.data, ...change });
  try {
    validateItem({ ...card, id, data: whole });
  } catch {
    return tooLarge();
  }
  const data = whole.history === card.data.history ? change : { ...change, history: whole.history };
  if (store.commit([{ type: 'update', id, patch: { data } }])) return null;
  return translate('You cannot change numbers on this board right now.');
}

/** The lines that a card has, kept before others take their place. */
export const withOldLines = ({ data }: ReportCard, personId: string | null): ReportData['history'] =>
  keepSheetSnapshots(data.history, data, new Date().toISOString(), personId);

/** The new numbers of a file that lines up with the layout which the card remembers; null when it does not. */
export function rereadBySavedLayout(
  card: ReportCard,
  sheets: readonly ReportSheet[],
  personId: string | null,
  asOf: string,
): Partial<ReportData> | null {
  const { layout, status } = card.data;
  const sheet = sheets.find(({ name }) => name === layout?.sheet) ?? sheets[0];
  const table = layout && sheet && extractTable(sheet.grid, layout, sheet.dotsGroup);
  if (!table || table.rows.length === 0) return null;
  const { columns, rows, headerRow } = table;
  const isThere = status && Math.max(status.plan, status.actual) < columns.length;
  return {
    columns,
    rows,
    asOf,
    status: isThere ? status : null,
    layout: rememberedLayout({ ...layout, headerRow }),
    history: withOldLines(card, personId),
  };
}
