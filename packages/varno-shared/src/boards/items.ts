/** What each item has to be like before it lies on a board. */
import type { BoardItem, BoardPageInfo } from '../records/boards.ts';
import { boardItemSchema, lockedReportSchema } from '../rules/boards.ts';
import { BoardRuleError } from './rule-error.ts';

const TOO_LARGE = 'This report is too large.';

/** Answers the item with nothing in it but what belongs there. */
export function validateItem(item: unknown, schema = boardItemSchema): BoardItem {
  const result = schema.safeParse(item);
  if (result.success) return result.data;
  const isTooLarge = result.error.issues.some(({ message }) => message === TOO_LARGE);
  throw new BoardRuleError('illegal', isTooLarge ? TOO_LARGE : 'That change is not allowed.');
}

/** Whether the reader does not get the numbers of this card. */
export const isLockedReport = ({ kind, data }: BoardItem): boolean => kind === 'report' && 'locked' in data;

export const validateChanged = (before: BoardItem, item: unknown): BoardItem =>
  validateItem(item, isLockedReport(before) ? lockedReportSchema : boardItemSchema);

const FORMATTED: readonly string[] = ['note', 'text', 'shape'];

/** A format that says nothing is not kept. */
export function normalizeItemFormat<Data extends object>(kind: string, data: Data): Data {
  if (!FORMATTED.includes(kind) || !('fmt' in data)) return data;
  const { fmt, ...rest } = data;
  const saysNothing = !fmt || (typeof fmt === 'object' && Object.keys(fmt).length === 0);
  return saysNothing ? (rest as Data) : data;
}

/** The order in which pages are shown. */
export const sortPages = (pages: readonly BoardPageInfo[]): BoardPageInfo[] =>
  pages.toSorted((a, b) => a.position - b.position);

/** Whoever draws at the same time gets the same `z`, so the id decides: all screens stack alike. */
export const byDepth = (a: BoardItem, b: BoardItem): number => a.z - b.z || (a.id < b.id ? -1 : 1);
