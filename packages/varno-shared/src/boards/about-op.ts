import type { BoardOp } from '../records/boards.ts';

/** The items that a change names. */
export function namedIn(op: BoardOp): string[] {
  if ('item' in op) return [op.item.id];
  if ('ids' in op) return 'frameId' in op ? [op.frameId, ...op.ids] : op.ids;
  if ('patch' in op && op.patch.groupId) return [op.id, op.patch.groupId];
  return 'id' in op ? [op.id] : [];
}

/** Whether the board may hold more after it. A full board still lets people move, delete and vote. */
export const bringsMore = (op: BoardOp): boolean =>
  op.type === 'add' || (op.type === 'update' && op.patch.data !== undefined);
