/** Requests of boards, and the one check that every item passes before it lies on a board. */
import { z } from 'zod';
import type { BoardItem, BoardOp, ReportData } from '../records/boards.ts';
import {
  boardCodePattern,
  boardFormats,
  boardRoles,
  frameColours,
  inkColours,
  inkTools,
  linkKeyPattern,
  maxBatchOps,
  maxInkPoints,
  maxItemText,
  maxOpIds,
  maxReportColumns,
  maxReportJson,
  maxReportRows,
  maxReportSnapshots,
  maxZoom,
  minZoom,
  normalizeBoardCode,
  noteColours,
  presenceInkSlice,
  reportFormats,
  reportVisibilities,
  shapeKinds,
  textAligns,
  textSizes,
  visitorModes,
  worldHeight,
  worldWidth,
} from '../vocabulary/boards.ts';
import { clientKey, countFromText, day, id, optionalAttempt, text, trimmedText } from './form.ts';

const whole = (least: number, most: number) => z.int().min(least).max(most);
const within = (least: number, most: number) => z.number().min(least).max(most);

const textFormat = z.object({
  b: z.literal(true).optional(),
  i: z.literal(true).optional(),
  u: z.literal(true).optional(),
  align: z.enum(textAligns).optional(),
  size: whole(8, 400).optional(),
});
const fmt = textFormat.nullish();

/** Strokes hold thousands of numbers: one look at each is enough. */
const numbers = (most: number) =>
  z.custom<number[]>(
    (value) =>
      Array.isArray(value) && value.length <= most && value.every((number) => Number.isFinite(number)),
  );

const reportRow = z.object({
  key: text(0, 200),
  cells: z
    .array(z.union([text(0, 500), z.number(), z.null()]))
    .min(1)
    .max(maxReportColumns),
  total: z.literal(true).optional(),
});
const reportSnapshots = z
  .array(
    z.object({
      asOf: day,
      at: text(0, 40),
      by: id.nullable(),
      rows: z.array(reportRow).max(maxReportRows),
    }),
  )
  .max(maxReportSnapshots);
const heading = text(0, 40);
const column = whole(0, 5);

const fitsReport = (report: ReportData) => JSON.stringify(report).length <= maxReportJson;

const reportData = z
  .object({
    title: text(0, 120),
    asOf: day,
    visibility: z.enum(reportVisibilities),
    source: z.object({ kind: z.enum(['typed', 'upload']) }),
    columns: z
      .array(z.object({ name: heading, format: z.enum(reportFormats) }))
      .min(1)
      .max(maxReportColumns),
    rows: z.array(reportRow).max(maxReportRows),
    status: z
      .object({
        plan: column,
        actual: column,
        tolerancePct: within(0, 50).default(5),
        income: z.array(text(0, 200)).max(maxReportRows),
      })
      .nullable(),
    layout: z
      .object({
        headerRow: whole(0, 1000),
        sheet: text(0, 100).nullable(),
        label: heading,
        plan: heading.nullable(),
        actual: heading.nullable(),
        extra: z.array(heading).max(6),
      })
      .nullable(),
    fileId: id.nullable(),
    fileName: text(0, 200).nullable(),
    history: reportSnapshots,
    kept: reportSnapshots,
  })
  .refine(fitsReport, 'This report is too large.');

const itemText = text(0, maxItemText);
const votes = z.record(id, whole(0, 50));

const dataOfKind = {
  note: z.object({
    text: itemText,
    colour: z.enum(noteColours),
    votes,
    pin: z.object({ itemId: id, rowKey: text(0, 200) }).nullable(),
    fmt,
  }),
  text: z.object({ text: itemText, size: z.literal(textSizes), colour: z.enum(inkColours), fmt }),
  ink: z.object({
    tool: z.enum(inkTools),
    colour: z.enum(inkColours),
    width: within(1, 40),
    points: numbers(maxInkPoints * 3),
  }),
  shape: z.object({
    shape: z.enum(shapeKinds),
    colour: z.enum(inkColours),
    fill: z.enum(noteColours).nullable(),
    width: within(1, 20),
    text: itemText,
    fmt,
  }),
  image: z.object({ fileId: id, name: text(0, 200) }),
  file: z.object({ fileId: id, name: text(0, 200), kind: text(0, 40), size: z.int().min(0) }),
  report: reportData,
  frame: z.object({ label: text(0, 120), colour: z.enum(frameColours).nullable() }),
};

const place = {
  x: z.number(),
  y: z.number(),
  w: within(1, worldWidth * 2),
  h: within(1, worldHeight * 2),
  rot: z.number(),
  z: z.int(),
  pageId: id,
  groupId: id.nullable(),
};

const common = { id, ...place, createdBy: id, deleted: z.boolean() };
const itemOf = <Kind extends keyof typeof dataOfKind>(kind: Kind) =>
  z.object({ ...common, kind: z.literal(kind), data: dataOfKind[kind] });

/** The data is checked by the item's kind; only members that are known stay. */
export const boardItemSchema: z.ZodType<BoardItem> = z.discriminatedUnion('kind', [
  itemOf('note'),
  itemOf('text'),
  itemOf('ink'),
  itemOf('shape'),
  itemOf('image'),
  itemOf('file'),
  itemOf('report'),
  itemOf('frame'),
]) as z.ZodType<BoardItem>;

/** A card whose numbers the reader does not get. They may still move and resize it. */
export const lockedReportSchema: z.ZodType<BoardItem> = z.object({
  ...common,
  kind: z.literal('report'),
  data: z.object({ title: text(0, 120), locked: z.literal(true) }),
});

const ids = z.array(id).min(1).max(maxOpIds);
const pageTitle = trimmedText(0, 120);
const position = whole(0, 1000);

/** Of an item that is changed, the whole is checked once the change is in it. */
const patch = z.object({
  ...place,
  w: z.number().min(1),
  h: z.number().min(1),
  data: z.record(z.string(), z.unknown()),
});

const boardOp: z.ZodType<BoardOp> = z.discriminatedUnion('type', [
  z.object({ type: z.literal('add'), item: boardItemSchema }),
  z.object({ type: z.literal('update'), id, patch: patch.partial(), over: itemText.optional() }),
  z.object({ type: z.literal(['delete', 'restore', 'ungroup']), ids }),
  z.object({ type: z.literal('move'), ids, dx: z.number(), dy: z.number() }),
  z.object({ type: z.literal('group'), frameId: id, ids }),
  z.object({ type: z.literal('vote'), id, delta: z.literal([1, -1]) }),
  z.object({ type: z.literal('page_add'), page: z.object({ id, title: pageTitle }) }),
  z.object({ type: z.literal('page_rename'), id, title: pageTitle }),
  z.object({ type: z.literal('page_move'), id, position }),
  z.object({ type: z.literal('page_delete'), id }),
]) as z.ZodType<BoardOp>;

export const boardOpsRule = z.array(boardOp).min(1).max(maxBatchOps);
/** Names a batch, so that one that is sent again counts once. */
export const batchHeadersRule = z.looseObject({ 'x-batch-key': clientKey });

/** The last change that a page has. Without one, the stream tells everything from the first on. */
export const streamQueryRule = z.object({
  lastEventId: countFromText({ least: 0, most: 2 ** 50, byDefault: 0 }),
});

const viewRule = z.object({ pageId: id, x: z.number(), y: z.number(), z: within(minZoom, maxZoom) });

export const liveInkRule = z.object({
  id,
  pageId: id,
  tool: z.enum(inkTools),
  colour: z.enum(inkColours),
  width: within(1, 40),
  points: numbers(presenceInkSlice),
  done: z.boolean(),
});

export const presenceRule = z.object({
  cursor: z.object({ pageId: id, x: z.number(), y: z.number() }).optional(),
  ink: liveInkRule.optional(),
  view: viewRule.optional(),
  follow: id.nullable().optional(),
});

const title = trimmedText(1, 120);

export const boardSettingsRule = z
  .object({
    title,
    locked: z.boolean(),
    frozen: z.boolean(),
    namesHidden: z.boolean(),
    followHost: z.boolean(),
    visitorMode: z.enum(visitorModes),
    votesPerPerson: whole(0, 50),
    reportsVisibility: z.enum(reportVisibilities),
  })
  .partial();
export type BoardSettingsPatch = z.output<typeof boardSettingsRule>;

/** Null stops it. */
export const timerRule = z.object({ seconds: whole(0, 7200).nullable() });
export const hostViewRule = viewRule.nullable();

/** What the template says in the maker's language, by its English words. */
const templateWords = z.record(text(1, 120), text(1, 120)).refine((words) => Object.keys(words).length <= 40);

export const newBoardRule = z.object({
  title,
  format: z.enum(boardFormats),
  ...optionalAttempt,
  words: templateWords.optional(),
  /** The conversation that gets the board as a PDF when it is finished. */
  finishTo: id.optional(),
  /** The first day of a calendar. */
  start: z
    .string()
    .regex(/^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])$/)
    .optional(),
  /** The language in which a calendar names its days. */
  locale: text(0, 35)
    .regex(/^[a-z]{2,3}(?:-[a-z0-9]{1,8})*$/i)
    .optional(),
});
export type NewBoardRequest = z.output<typeof newBoardRule>;

export const shareSettingsRule = z.object({
  link: z.enum(['on', 'new', 'off']).optional(),
  code: z.enum(['new', 'renew', 'off']).optional(),
  visitorMode: z.enum(visitorModes).optional(),
});
export type ShareSettings = z.output<typeof shareSettingsRule>;

export const joinRule = z.object({
  /** From the link, or the code as somebody typed it. */
  key: z
    .string()
    .transform((typed) => (linkKeyPattern.test(typed) ? typed : normalizeBoardCode(typed)))
    .refine((key) => linkKeyPattern.test(key) || /^[A-Z0-9]{8}$/.test(key), {
      message: 'Enter the link or the 8-character code.',
    }),
  name: trimmedText(1, 40),
  tv: z.boolean().optional(),
  /** Known to nobody but the page that joins: whoever brings it again is the same person. */
  clientKey: clientKey.optional(),
});
export type JoinRequest = z.input<typeof joinRule>;

export const personRoleRule = z.object({ role: z.enum(boardRoles) });
export const pairTvRule = z.object({
  pairCode: z.string().transform(normalizeBoardCode).pipe(z.string().regex(boardCodePattern)),
});
/** `toGuests`: somebody was asked whether guests may see the numbers that are for members. */
const toGuests = z.boolean().default(false);
export const finishRule = z.object({ sendPdf: z.boolean().default(true), toGuests });
/** With a conversation where the one that was chosen is gone. */
export const sendPdfRule = z.object({ conversationId: id.optional(), toGuests }).prefault({});
export const approveBoardRule = z.object({ conversationId: id.nullable().default(null) });
/** A report for a card with numbers; the body is the whole file. */
export const boardUploadRule = z.object({ kind: z.literal('report') });
export const shareToRule = z.object({ conversationId: id, ...optionalAttempt });
export const boardLinkRule = z.object({ done: z.boolean() });
