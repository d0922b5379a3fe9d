import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import { boardRow, visibleBoard } from '../boards.ts';
import { needLumra, personFor } from '../coming.ts';

/** Part of a write: somebody shows a board to everybody in a call, who then follow them on it. */
export function presentedBoard(
  member: Member,
  id: string,
): { boardId: string; name: string; boardPerson: string } {
  needLumra(member.organizationId);
  const { id: boardId } = visibleBoard(id, member);
  const { title: name, draftOf } = boardRow(boardId);
  if (draftOf) throw new Refusal(409, 'draft', 'Nobody else can see this board until you approve it.');
  return { boardId, name, boardPerson: personFor(member, boardId) };
}
