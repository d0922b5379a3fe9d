/** Tasks for places elsewhere in the app that show them and tick them off. */
import type { Member } from '#server/core/accounts.ts';
import { anyOf, sql } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import type { Task } from '#shared/records/tasks.ts';
import { changeTask } from '../changes.ts';
import { reachableTask, reachableTasks, tasksWhere } from '../tasks.ts';

export { reachableTasks } from '../tasks.ts';

/** What the person still has to do, the oldest first. */
export const openTasks = (member: Member, most: number): Task[] =>
  tasksWhere(
    member,
    sql`tasks.organizationId = ${member.organizationId} and status = 'open'
        and (assigneeId = ${member.membershipId} or (assigneeId is null and createdById = ${member.membershipId}))
        order by tasks.rowKey limit ${most}`,
  );

/** Those that the person reaches. */
export const tasksWithIds = (member: Member, ids: readonly string[]): Task[] =>
  tasksWhere(member, sql`tasks.id in ${anyOf(ids)} and ${reachableTasks(member)}`);

/** Part of a write. */
export function setTaskDone(member: Member, id: string, done: boolean): void {
  reachableTask(id, member);
  const [task] = tasksWithIds(member, [id]);
  if (!task?.can.change) throw forbidden('This task is somebody else’s.');
  changeTask(member, id, { done });
}
