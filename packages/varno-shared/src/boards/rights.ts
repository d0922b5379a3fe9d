import type { Board, BoardItem, BoardMe } from '../records/boards.ts';
import { BoardRuleError } from './rule-error.ts';

export type BoardRights = { canEdit: boolean; canNotes: boolean; canVote: boolean; isHost: boolean };

type Standing = {
  board: Pick<Board, 'finished' | 'locked' | 'frozen'> | null;
  me: Pick<BoardMe, 'role'> | null;
};

/** A host holds everybody's changes back, for now or until the board is unlocked. */
export const isHeldBack = ({ board, me }: Standing): boolean =>
  board !== null && !board.finished && (board.locked || board.frozen) && me?.role !== 'host';

/** What somebody may do on a board right now. */
export function boardRights({ board, me }: Standing): BoardRights {
  const role = me?.role ?? 'viewer';
  const isHost = role === 'host';
  const isOpen = board !== null && !board.finished;
  const mayChange = isOpen && !isHeldBack({ board, me });
  return {
    canEdit: mayChange && (isHost || role === 'editor'),
    canNotes: mayChange && role !== 'viewer',
    // Locking holds items still, not opinions.
    canVote: isOpen && role !== 'viewer',
    isHost,
  };
}

/** `notes`: only the notes that one wrote oneself. */
export const mayChangeItem = (
  { canEdit, canNotes }: BoardRights,
  { kind, createdBy }: BoardItem,
  personId: string | undefined,
): boolean => canEdit || (canNotes && kind === 'note' && createdBy === personId);

/** Boards that are finished, locked or frozen take no changes, whatever the role says. */
export function refuseWhileClosed(rights: BoardRights, ops: readonly { type: string }[]): void {
  const isAllowed = ops.every(({ type }) => (type === 'vote' ? rights.canVote : rights.canNotes));
  if (!isAllowed) throw new BoardRuleError('forbidden', 'You cannot do that on this board.');
}
