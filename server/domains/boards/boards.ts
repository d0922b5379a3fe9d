/** Boards as records, and what each person gets of their cards with numbers. */
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import type { Board, BoardItem, BoardPageInfo, ReportData } from '#shared/records/boards.ts';
import type { BoardSettingsPatch } from '#shared/rules/boards.ts';
import type { ReportVisibility } from '#shared/vocabulary/boards.ts';
import type { OnBoard } from './people.ts';

/** Every member may open every board of the organization. */
export const visibleBoard = recordOf(sql`boards`, ofOrganization, 'This board is not here any more.');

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
  finishedAt: string | null;
  timerEndsAt: string | null;
  fromChat: boolean;
};

export function boardRow(id: string): BoardRow {
  const row = get<Omit<BoardRow, 'fromChat'> & { settings: string; fromChat: number }>(
    sql`select id, organizationId, title, settings, seq, finishedAt, timerEndsAt, fromChat
        from boards where id = ${id}`,
  );
  if (!row) throw notFound('This board is not here any more.');
  const { settings, fromChat, ...board } = row;
  const chosen = JSON.parse(settings) as Partial<BoardSettings>;
  return { ...BOARD_DEFAULTS, ...chosen, ...board, fromChat: fromChat === 1 };
}

export function boardRecord(row: BoardRow, hostView: Board['hostView']): Board {
  const { organizationId: _, seq: _seq, finishedAt, timerEndsAt, ...board } = row;
  return {
    ...board,
    finished: finishedAt ? { pdfWanted: false, pdfPosted: false, pdfProblem: null } : null,
    hostView,
    timer: timerEndsAt ? { endsAt: timerEndsAt } : null,
    limits: { watermark: false, tvsPerBoard: null },
    draft: false,
    finishTo: null,
    finishToHasGuests: false,
    minutesLeft: null,
  };
}

export const pagesOf = (boardId: string): BoardPageInfo[] =>
  all(sql`select id, title, position from boardPages where boardId = ${boardId} order by position`);

export function itemsWhere(boardId: string, condition: Sql): BoardItem[] {
  const rows = all<{ item: string }>(
    sql`select item from boardItems where boardId = ${boardId} and (${condition})`,
  );
  return rows.map(({ item }) => JSON.parse(item) as BoardItem);
}

/** By what it is decided which numbers somebody sees. */
export type Sight = Pick<OnBoard, 'role' | 'kind'>;

export function seesNumbers({ role, kind }: Sight, visibility: ReportVisibility) {
  return visibility === 'everyone' || role === 'host' || (visibility === 'members' && kind === 'member');
}

/** Who does not see the numbers of a card gets its title alone. */
export function withheldFrom(reader: Sight, item: BoardItem): BoardItem {
  if (item.kind !== 'report') return item;
  const { title, visibility } = item.data as ReportData;
  return seesNumbers(reader, visibility) ? item : { ...item, data: { title, locked: true } };
}
