import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, whenWritten, write } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { takeOff } from './live.ts';

/** Its hosts may, and those who look after the organization. Everyone is taken off it, and its files go too. */
export function deleteBoard({ membershipId, permissions }: Member, boardId: string): void {
  write(() => {
    const isHost = get(
      sql`select 1 from boardPeople
          where boardId = ${boardId} and membershipId = ${membershipId} and role = 'host' and removedAt is null`,
    );
    if (!isHost && !permissions.includes('varno.manage')) throw forbidden();
    dropCarriersIn(boardId);
    run(sql`delete from boards where id = ${boardId}`);
    whenWritten(() => takeOff(boardId, null));
  });
}
