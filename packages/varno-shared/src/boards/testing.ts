/** Items for tests; each needs to name only what it is about. */
import type { BoardItem, ItemDataByKind, ItemOf, ReportData } from '../records/boards.ts';
import { defaultItemSize } from '../vocabulary/boards.ts';

/**
 * The letter in the last group keeps this id and the two people's ids apart from those of idOf,
 * which end in decimal digits for whole numbers.
 */
export const PAGE = '00000000-0000-4000-8000-0000000000a1';
export const ANN = '00000000-0000-4000-8000-0000000000b1';
export const BEN = '00000000-0000-4000-8000-0000000000b2';

/** The same number gives the same id. */
export const idOf = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;

/**
 * Nested lists and objects here are shared by the items made from them, so a test should replace
 * them and not change them in place.
 */
const usual: ItemDataByKind = {
  note: { text: '', colour: 'yellow', votes: {}, pin: null },
  text: { text: '', size: 48, colour: '#111111' },
  ink: { tool: 'pen', colour: '#111111', width: 4, points: [0, 0, 0.5, 100, 0, 0.5] },
  shape: { shape: 'rect', colour: '#111111', fill: null, width: 4, text: '' },
  image: { fileId: idOf(1), name: 'van.png' },
  file: { fileId: idOf(1), name: 'plan.pdf', kind: 'pdf', size: 2048 },
  report: {
    title: 'Costs',
    asOf: '2026-03-31',
    visibility: 'everyone',
    source: { kind: 'typed' },
    columns: [
      { name: 'What', format: 'text' },
      { name: 'Plan', format: 'money' },
      { name: 'Actual', format: 'money' },
    ],
    rows: [{ key: 'Rent', cells: ['Rent', 100, 104] }],
    status: { plan: 1, actual: 2, tolerancePct: 5, income: [] },
    layout: null,
    fileId: null,
    fileName: null,
    history: [],
    kept: [],
  } satisfies ReportData,
  frame: { label: '', colour: null },
};

/**
 * The number sets both the id and z, so items made with rising numbers are also stacked in that
 * order.
 */
export function makeItem<Kind extends BoardItem['kind']>(
  kind: Kind,
  number: number,
  {
    data,
    ...place
  }: Partial<Omit<ItemOf<Kind>, 'kind' | 'data'>> & { data?: Partial<ItemDataByKind[Kind]> } = {},
): ItemOf<Kind> {
  // What the caller names comes after the defaults and wins. Data is merged one level deep: a
  // given status replaces the usual one whole.
  const item: unknown = {
    id: idOf(number),
    pageId: PAGE,
    kind,
    x: 0,
    y: 0,
    ...defaultItemSize(kind),
    rot: 0,
    z: number,
    groupId: null,
    createdBy: ANN,
    deleted: false,
    ...place,
    data: { ...usual[kind], ...data },
  };
  return item as ItemOf<Kind>;
}
