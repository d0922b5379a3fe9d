/** Boards as records, and what each person gets of their cards with numbers. */

import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { visibilityOf } from '#shared/boards/reports.ts';
import type { Board, BoardFinish, BoardItem, BoardPageInfo } from '#shared/records/boards.ts';
import type { BoardSettingsPatch } from '#shared/rules/boards.ts';
import type { ReportVisibility } from '#shared/vocabulary/boards.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { limits } from './limits.ts';
import type { OnBoard } from './people.ts';

/** A condition on the table `boards`: every member may open every board, but a draft is its person's own. */
export const visibleBoards = ({ organizationId, membershipId, guest }: Member): Sql =>
  sql`not ${guest} and boards.organizationId = ${organizationId}
    and (draftOf is null or draftOf = ${membershipId})`;

export const visibleBoard = recordOf(sql`boards`, visibleBoards, 'This board is not here any more.');

type BoardSettings = Required<Omit<BoardSettingsPatch, 'title'>>;

const BOARD_DEFAULTS: BoardSettings = {
  locked: false,
  frozen: false,
  followHost: false,
  namesHidden: false,
  visitorMode: 'off',
  votesPerPerson: 3,
  reportsVisibility: 'members',
};

export type BoardRow = BoardSettings & {
  id: string;
  organizationId: string;
  title: string;
  seq: number;
  updatedAt: string;
  finishedAt: string | null;
  /** What became of the PDF that its conversation gets; null when nobody wants one. */
  pdf: 'due' | 'posted' | 'no_room' | 'no_place' | null;
  /** The conversation that gets it. */
  finishTo: string | null;
  timerEndsAt: string | null;
  fromChat: boolean;
  sample: boolean;
  draftOf: string | null;
};

export function boardRow(id: string): BoardRow {
  const row = get<
    Omit<BoardRow, 'fromChat' | 'sample'> & { settings: string; fromChat: number; sample: number }
  >(
    sql`select id, organizationId, title, settings, seq, updatedAt, finishedAt, pdf, finishTo, timerEndsAt,
          fromChat, sample, draftOf from boards where id = ${id}`,
  );
  if (!row) throw notFound('This board is not here any more.');
  const { settings, fromChat, sample, ...board } = row;
  const chosen = JSON.parse(settings) as Partial<BoardSettings>;
  return { ...BOARD_DEFAULTS, ...chosen, ...board, fromChat: fromChat === 1, sample: sample === 1 };
}

/** What everyone on it knows of it. Who else hears where its PDF goes, `boardFor` tells. */
export function boardRecord(row: BoardRow, hostView: Board['hostView']): Board {
  const {
    organizationId: _,
    seq: _seq,
    updatedAt: _at,
    finishedAt,
    pdf,
    timerEndsAt,
    draftOf,
    ...board
  } = row;
  return {
    ...board,
    finished: finishedAt === null ? null : finishOf(pdf),
    hostView,
    timer: timerEndsAt ? { endsAt: timerEndsAt } : null,
    limits: {
      watermark: settings.boardWebsite !== '',
      website: settings.boardWebsite,
      tvsPerBoard: limits.screens,
    },
    draft: draftOf !== null,
    finishTo: null,
    finishToHasGuests: false,
    minutesLeft: minutesLeft(row),
  };
}

export const finishOf = (pdf: BoardRow['pdf']): BoardFinish => ({
  pdfWanted: pdf !== null,
  pdfPosted: pdf === 'posted',
  pdfProblem: pdf === 'no_room' || pdf === 'no_place' ? pdf : null,
});

/** Until a board that nobody changes finishes by itself; null where boards do not. */
export function minutesLeft({ updatedAt, finishedAt, draftOf }: BoardRow): number | null {
  if (settings.boardHours === 0 || finishedAt !== null || draftOf !== null) return null;
  const end = Date.parse(updatedAt) + settings.boardHours * HOUR_MS;
  return Math.ceil((end - nowInMs()) / MINUTE_MS);
}

/** How long ago the board finished; Infinity as long as it has not. */
export const msSinceFinish = ({ finishedAt }: BoardRow): number =>
  finishedAt === null ? Infinity : nowInMs() - Date.parse(finishedAt);

/** Everyone is told that it finishes soon. */
export const isEnding = (row: BoardRow): boolean => (minutesLeft(row) ?? Infinity) <= 5;

export const pagesOf = (boardId: string): BoardPageInfo[] =>
  all(sql`select id, title, position from boardPages where boardId = ${boardId} order by position`);

export function itemsWhere(boardId: string, condition: Sql): BoardItem[] {
  const rows = all<{ item: string }>(
    sql`select item from boardItems where boardId = ${boardId} and (${condition})`,
  );
  return rows.map(({ item }) => JSON.parse(item) as BoardItem);
}

/** By what it is decided which numbers somebody sees. */
export type Sight = Pick<OnBoard, 'role' | 'kind' | 'broughtById'>;

/** Members, the screens that they put the board on, and those whom the hosts made one of them. */
export const isOfTeam = ({ role, kind, broughtById }: Sight): boolean =>
  role === 'host' || kind === 'member' || broughtById !== null;

/** `ofBoard`: what the board says for cards that say nothing themselves. */
export function seesNumbers(reader: Sight, item: BoardItem, ofBoard: ReportVisibility): boolean {
  if (item.kind !== 'report' || reader.role === 'host') return true;
  const visibility = 'locked' in item.data ? 'hosts' : visibilityOf(item.data, ofBoard);
  return visibility === 'everyone' || (visibility === 'members' && isOfTeam(reader));
}

/**
 * Who does not see the numbers of a card gets its title alone. Visitors who do get those that the card shows: what it keeps
 * besides may be from a time when it was not for everyone.
 */
export function withheldFrom(reader: Sight, item: BoardItem, ofBoard: ReportVisibility): BoardItem {
  if (item.kind !== 'report' || 'locked' in item.data) return item;
  const { data } = item;
  if (!seesNumbers(reader, item, ofBoard)) return { ...item, data: { title: data.title, locked: true } };
  return isOfTeam(reader)
    ? item
    : { ...item, data: { ...data, history: data.history.slice(0, 1), kept: [] } };
}
