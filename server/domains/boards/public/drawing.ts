import { boardRow } from '../boards.ts';
import { drawBoard } from '../drawing/draw-board.ts';

/** The board as a PDF, with all that members see. */
export const drawnForMembers = (boardId: string): Promise<Uint8Array> =>
  drawBoard(boardRow(boardId), { role: 'viewer', kind: 'member', broughtById: null });
