import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, run, sql, whenWritten, write } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { takeOff } from './live.ts';
import { isHostOf } from './people.ts';

/** Its hosts may, and those who look after the organization. Everyone is taken off it, and its files go too. */
export function deleteBoard(member: Member, boardId: string): void {
  write(() => {
    if (!isHostOf(member, boardId) && !member.permissions.includes('varno.manage')) throw forbidden();
    dropCarriersIn(boardId);
    run(sql`delete from boards where id = ${boardId}`);
    whenWritten(() => takeOff(boardId, null));
  });
}

/** Part of the write in which somebody deletes the organization: visitors are taken off its boards too, and none comes back. */
export function closeBoardsOf(organizationId: string): void {
  const boards = all<{ id: string }>(sql`select id from boards where organizationId = ${organizationId}`);
  const theirs = anyOf(boards.map(({ id }) => id));
  run(sql`delete from boardEntrances where boardId in ${theirs}`);
  run(sql`delete from boardKeys where personId in (select id from boardPeople where boardId in ${theirs})`);
  whenWritten(() => boards.forEach(({ id }) => takeOff(id, null)));
}
