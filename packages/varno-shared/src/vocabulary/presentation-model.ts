/** What everybody sees of a presentation, and what changes it. */
import type { SlideMark } from '../rules/marks.ts';
import type { PresentationState } from '../rules/presentations.ts';

export type { PresentationState } from '../rules/presentations.ts';

/** Until a page has heard anything. */
export const initialPresentationState: PresentationState = { slide: 0, black: false, marks: {} };

/** From the presenter to everyone who follows. Some are for the pages themselves, and leave the state alone. */
export type PresentationMessage =
  | { t: 'slide'; slide: number }
  | { t: 'view'; slide: number; view: PresentationState['view'] | null }
  | { t: 'black'; on: boolean }
  /** More of a line while it is drawn. What gets lost comes with the finished `mark`. */
  | ({ t: 'ink'; slide: number } & Omit<SlideMark, 'shape'>)
  | { t: 'mark'; slide: number; mark: SlideMark }
  | { t: 'erase'; slide: number; ids: readonly string[] }
  | { t: 'clear'; slide: number }
  | { t: 'state'; state: PresentationState }
  /** Null when the pointer is gone. */
  | { t: 'laser'; slide: number; x: number | null; y: number | null }
  /** Whether this one page may download the marked-up slides. */
  | { t: 'copy'; allowed: boolean }
  | { t: 'ended' };

const copyOf = (state: PresentationState): PresentationState => ({
  ...state,
  marks: Object.fromEntries(
    Object.entries(state.marks).map(([slide, marks]) => [slide, marks.map(copyOfMark)]),
  ),
});
const copyOfMark = (mark: SlideMark): SlideMark => ({ ...mark, pts: [...mark.pts] });

/** Shares nothing with what it was given. Marks are the same ones by their ids, and always new objects. */
export function applyPresentationMessage(
  before: PresentationState,
  message: PresentationMessage,
): PresentationState {
  if (message.t === 'state') return copyOf(message.state);
  const state = copyOf(before);
  const put = (slide: number, marks: SlideMark[]) => {
    if (marks.length > 0) state.marks[slide] = marks;
    else delete state.marks[slide];
  };
  const marksOn = (slide: number) => state.marks[slide] ?? [];
  switch (message.t) {
    case 'slide':
      state.slide = message.slide;
      delete state.view;
      break;
    case 'view':
      if (message.slide !== state.slide) break;
      if (message.view && message.view.z > 1) state.view = { ...message.view };
      else delete state.view;
      break;
    case 'black':
      state.black = message.on;
      break;
    case 'ink': {
      const { slide, id, color, width, alpha, pts } = message;
      const known = marksOn(slide).find((mark) => mark.id === id);
      if (known) known.pts.push(...pts);
      else put(slide, [...marksOn(slide), { id, color, width, alpha, pts: [...pts] }]);
      break;
    }
    case 'mark': {
      const { slide, mark } = message;
      put(slide, [...marksOn(slide).filter(({ id }) => id !== mark.id), copyOfMark(mark)]);
      break;
    }
    case 'erase':
      put(
        message.slide,
        marksOn(message.slide).filter(({ id }) => !message.ids.includes(id)),
      );
      break;
    case 'clear':
      delete state.marks[message.slide];
      break;
    case 'laser':
    case 'copy':
    case 'ended':
    default:
    // For the pages themselves, or from a newer presenter.
  }
  return state;
}

/**
 * The same for whoever follows. Ink is fast and comes out of order: what arrives of a line after the whole of it, or after it
 * was erased, is left out.
 */
export function presentationFollower(): typeof applyPresentationMessage {
  const over = new Set<string>();
  const end = (slide: number | string, ids: readonly string[]) => {
    for (const id of ids) over.add(`${slide} ${id}`);
  };
  const endAll = (slide: number | string, marks: readonly SlideMark[] = []) =>
    end(
      slide,
      marks.map(({ id }) => id),
    );
  return (state, message) => {
    if (message.t === 'ink' && over.has(`${message.slide} ${message.id}`)) return state;
    if (message.t === 'mark') end(message.slide, [message.mark.id]);
    else if (message.t === 'erase') end(message.slide, message.ids);
    else if (message.t === 'clear') endAll(message.slide, state.marks[message.slide]);
    else if (message.t === 'state') {
      for (const [slide, marks] of Object.entries(message.state.marks)) endAll(slide, marks);
    }
    return applyPresentationMessage(state, message);
  };
}

export type PresenterAction = 'next' | 'prev' | 'first' | 'last' | 'black' | 'grid' | 'escape';

const PRESENTER_KEYS: Readonly<Record<PresenterAction, readonly string[]>> = {
  next: ['ArrowRight', 'PageDown', ' ', 'Space', 'Enter'],
  prev: ['ArrowLeft', 'PageUp', 'Backspace'],
  first: ['Home'],
  last: ['End'],
  black: ['b', 'B', '.'],
  grid: ['g', 'G'],
  escape: ['Escape'],
};
const actionOfKey = new Map(
  Object.entries(PRESENTER_KEYS).flatMap(([action, keys]) =>
    keys.map((key) => [key, action as PresenterAction] as const),
  ),
);

/** What a key does for the presenter. Remote controls send such keys too. */
export const presenterKeyAction = (key: string): PresenterAction | null => actionOfKey.get(key) ?? null;

/** 0:05, 12:40, 1:02:03 */
export function formatElapsed(ms: number): string {
  const all = Math.max(0, Math.floor(ms / 1000));
  const [hours, minutes, seconds] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60];
  const twoDigits = (n: number) => String(n).padStart(2, '0');
  return hours > 0
    ? `${hours}:${twoDigits(minutes)}:${twoDigits(seconds)}`
    : `${minutes}:${twoDigits(seconds)}`;
}

/** Without letters and digits that look alike. */
export const joinCodeAlphabet = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
const joinCode = new RegExp(`^[${joinCodeAlphabet}]{6}$`);
const linkKeyInLink = /\/p\/([A-Za-z0-9_-]{43})(?![A-Za-z0-9_-])/;
const onlyLinkKey = /^[A-Za-z0-9_-]{43}$/;

export const isJoinCode = (key: string): boolean => joinCode.test(key);

/** The code or the link key in what somebody typed or pasted; null when there is none. */
export function parseJoinCode(text: string): string | null {
  const given = text.trim();
  const inLink = linkKeyInLink.exec(given)?.[1];
  if (inLink) return inLink;
  if (onlyLinkKey.test(given)) return given;
  const code = given.replace(/[\s-]/g, '').toUpperCase();
  return isJoinCode(code) ? code : null;
}

export const formatJoinCode = (code: string): string => `${code.slice(0, 3)}-${code.slice(3)}`;

/** Corners as x and y in turn; `closed` leads back to the first one. */
type Polyline = { pts: number[]; closed: boolean };

/** Half the angle between the strokes of an arrow's head. */
const HEAD_ANGLE = (28 * Math.PI) / 180;
const ELLIPSE_CORNERS = 48;

/** The straight lines of a shape; none of a mark that was drawn by hand. */
export function shapeSegments({ shape, pts, width }: SlideMark): Polyline[] {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = pts;
  const line = { pts: [x1, y1, x2, y2], closed: false };
  switch (shape) {
    case undefined:
      return [];
    case 'line':
      return [line];
    case 'arrow': {
      const length = Math.hypot(x2 - x1, y2 - y1);
      if (length === 0) return [line];
      const side = Math.min(length / 2, Math.max(12, 6 * width));
      const back = Math.atan2(y1 - y2, x1 - x2);
      const end = (angle: number) => [x2 + side * Math.cos(angle), y2 + side * Math.sin(angle)];
      const head = [...end(back + HEAD_ANGLE), x2, y2, ...end(back - HEAD_ANGLE)];
      return [line, { pts: head, closed: false }];
    }
    case 'rect': {
      const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
      const [top, bottom] = [Math.min(y1, y2), Math.max(y1, y2)];
      return [{ pts: [left, top, right, top, right, bottom, left, bottom], closed: true }];
    }
    case 'ellipse': {
      const corners = Array.from({ length: ELLIPSE_CORNERS }, (_, corner) => {
        const angle = (corner / ELLIPSE_CORNERS) * 2 * Math.PI;
        return [
          (x1 + x2) / 2 + (Math.abs(x2 - x1) / 2) * Math.cos(angle),
          (y1 + y2) / 2 + (Math.abs(y2 - y1) / 2) * Math.sin(angle),
        ];
      });
      return [{ pts: corners.flat(), closed: true }];
    }
    default:
      return shape satisfies never;
  }
}
