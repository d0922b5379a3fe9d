import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, whenWritten, write } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { takeOff } from './live.ts';

/** Its hosts may, and those who look after the organization. Everyone is taken off it, and its files go too. */
export function deleteBoard({ organizationId, membershipId, permissions }: Member, boardId: string): void {
  write(() => {
    const board = get<{ role: string | null }>(
      sql`select role from boards left join boardPeople
            on boardId = boards.id and membershipId = ${membershipId} and removedAt is null
          where boards.id = ${boardId} and organizationId = ${organizationId}`,
    );
    if (!board) throw notFound('This board is not here any more.');
    if (board.role !== 'host' && !permissions.includes('varno.manage')) throw forbidden();
    dropCarriersIn(boardId);
    run(sql`delete from boards where id = ${boardId}`);
    whenWritten(() => takeOff(boardId, null));
  });
}
