/** The board as each person on it sees it, and telling them when it is another one. */
import { memberById } from '#server/core/accounts.ts';
import { get, sql, whenWritten } from '#server/core/database.ts';
import { conversationsAmong } from '#server/domains/chat/public/conversation.ts';
import type { Board } from '#shared/records/boards.ts';
import { type BoardRow, boardRecord, boardRow, isEnding } from './boards.ts';
import { hostViewOf, tellBoard } from './live.ts';
import type { OnBoard } from './people.ts';

/** Only who reads the conversation that gets the PDF learns which one it is. */
export function boardFor({ membershipId, role }: OnBoard, row: BoardRow): Board {
  const board = boardRecord(row, hostViewOf(row.id));
  const isOfInterest = role === 'host' || board.finished || isEnding(row);
  const member = row.finishTo && isOfInterest ? memberById(membershipId) : undefined;
  if (!member || !row.finishTo) return board;
  const [place] = conversationsAmong(member, [row.finishTo]);
  if (!place) return board;
  const name = place.kind === 'channel' ? `#${place.title}` : place.title;
  return { ...board, finishTo: { name, conversationId: place.id }, finishToHasGuests: place.guests > 0 };
}

/** Part of a write: everyone hears how the board is now, if it is still there. */
export const tellOfBoard = (boardId: string): void =>
  whenWritten(() => {
    if (!get(sql`select 1 from boards where id = ${boardId}`)) return;
    const row = boardRow(boardId);
    tellBoard(boardId, (reader) => ({ type: 'board', board: boardFor(reader, row) }));
  });
