/** What boards are made of: sizes, choices, limits and the forms of their codes. */

/** What a board can start from. */
export const boardFormats = [
  'blank',
  'minutes',
  'retro',
  'kanban',
  'strategic',
  'warmup',
  'calendar',
  'classroom',
] as const;
export type BoardFormat = (typeof boardFormats)[number];

/** A page, in board units. */
export const worldWidth = 8000;
export const worldHeight = 5000;
/** Screen pixels per board unit. */
export const minZoom = 0.1;
export const maxZoom = 6;

/** A host changes everything, an editor every item, `notes` only notes of their own, a viewer nothing. */
export const boardRoles = ['host', 'editor', 'notes', 'viewer'] as const;
export type BoardRole = (typeof boardRoles)[number];

export const personKinds = ['member', 'visitor', 'tv', 'sibbo'] as const;
export type PersonKind = (typeof personKinds)[number];

/** What people may do who come by link or code. */
export const visitorModes = ['off', 'watch', 'notes', 'edit'] as const;
export type VisitorMode = (typeof visitorModes)[number];

/** Who sees a card with numbers. */
export const reportVisibilities = ['hosts', 'members', 'everyone'] as const;
export type ReportVisibility = (typeof reportVisibilities)[number];

export const itemKinds = ['note', 'text', 'ink', 'shape', 'image', 'file', 'report', 'frame'] as const;
export type ItemKind = (typeof itemKinds)[number];

/** Of notes, and of what fills a shape. */
export const noteColours = ['yellow', 'pink', 'green', 'blue', 'orange', 'purple', 'white', 'grey'] as const;
export type NoteColour = (typeof noteColours)[number];

export const frameColours = [...noteColours, 'chalk'] as const;
export type FrameColour = (typeof frameColours)[number];

/** Of ink, texts and the lines of shapes. */
export const inkColours = [
  '#111111',
  '#e11d48',
  '#2563eb',
  '#16a34a',
  '#f59e0b',
  '#7c3aed',
  '#ffffff',
] as const;
export type InkColour = (typeof inkColours)[number];

export const inkTools = ['pen', 'highlighter', 'marker'] as const;
export type InkTool = (typeof inkTools)[number];

export const shapeKinds = ['rect', 'ellipse', 'line', 'arrow', 'diamond', 'triangle'] as const;
export type ShapeKind = (typeof shapeKinds)[number];

export const textSizes = [16, 24, 32, 48] as const;
export const textAligns = ['left', 'center', 'right'] as const;
export type TextAlign = (typeof textAligns)[number];

export const reportFormats = ['text', 'money', 'number', 'percent'] as const;
export type ReportFormat = (typeof reportFormats)[number];

/** Of a card with numbers: lines, columns with that of the names, and earlier numbers that it keeps. */
export const maxReportRows = 60;
export const maxReportColumns = 6;
export const maxReportSnapshots = 12;
/** Of all of its data as JSON. */
export const maxReportJson = 200_000;

/** A frame that looks like a blackboard. */
export const chalkPalette = { fill: '#234d3c', edge: '#7a5a3a', ink: '#f3efe2' } as const;

/** Of a note, a text or a shape. */
export const maxItemText = 2000;
/** Of one stroke; each point is three numbers. */
export const maxInkPoints = 2000;
/** How many changes travel together, and how many items one change may name. */
export const maxBatchOps = 50;
export const maxOpIds = 200;
/** Numbers of a live stroke that travel together. */
export const presenceInkSlice = 600;

/** Width and height of a new item, in board units. */
const newItemSizes: Record<ItemKind, { w: number; h: number }> = {
  note: { w: 400, h: 400 },
  text: { w: 400, h: 60 },
  shape: { w: 300, h: 200 },
  frame: { w: 1200, h: 800 },
  report: { w: 480, h: 300 },
  image: { w: 480, h: 360 },
  file: { w: 480, h: 360 },
  ink: { w: 1, h: 1 },
};
export const defaultItemSize = (kind: ItemKind): { w: number; h: number } => newItemSizes[kind];

/** How the title of a board begins that the assistant has made up without an AI engine. */
export const SAMPLE_BOARD_TITLE = 'Sample board (not real)';

/** Where people without an account join: with the key of a link, or by typing the code. */
export const joinPaths = ['/j/:key', '/lumra-join'] as const;
/** What a screen on a wall opens. */
export const tvPath = '/tv';

/** Without letters and digits that look alike on a screen at the other end of a room. */
export const boardCodeAlphabet = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
export const boardCodePattern = new RegExp(`^[${boardCodeAlphabet}]{8}$`);
/** 32 random bytes in the URL's own Base64. */
export const linkKeyPattern = /^[A-Za-z0-9_-]{43}$/;

export const normalizeBoardCode = (typed: string): string => typed.replace(/[\s-]/g, '').toUpperCase();

/** As people read it aloud: `WDRK AWQ7`. */
export const formatBoardCode = (code: string): string =>
  code.length > 4 ? `${code.slice(0, 4)} ${code.slice(4)}` : code;
