import { queryOptions, useQuery } from '@tanstack/react-query';
import type { FoundClients } from '#shared/records/crm.ts';
import type { MyTasks, Task } from '#shared/records/tasks.ts';
import type { StepChangeRequest, TaskChangeRequest } from '#shared/rules/tasks.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

export type NewTask = {
  title: string;
  steps: readonly string[];
  assigneeId: string | null;
  /** In the CRM. */
  client: { crmId: string; name: string } | null;
} & Attempt;

/** Each change answers the task as it is then. */
export const tasksApi = {
  mine: () => apiRequest<MyTasks>('GET', '/tasks/mine'),
  clients: (q: string) => apiRequest<FoundClients>('GET', `/tasks/clients${queryString({ q })}`),
  create: (task: NewTask) => apiRequest<Task>('POST', '/tasks', task),
  patch: (id: string, change: TaskChangeRequest) => apiRequest<Task>('PATCH', `/tasks/${id}`, change),
  addStep: (id: string, text: string) => apiRequest<Task>('POST', `/tasks/${id}/steps`, { text }),
  patchStep: (id: string, stepId: string, change: StepChangeRequest) =>
    apiRequest<Task>('PATCH', `/tasks/${id}/steps/${stepId}`, change),
};

export const myTasksQuery = queryOptions({
  queryKey: ['varno', 'my-work', 'tasks'],
  meta: { staleOn: { tasks: true } },
  queryFn: tasksApi.mine,
  refetchInterval: 30_000,
});
/** What the person has to do, and for a minute what they have just done. Nothing for guests. */
export const useMyTasks = () => useQuery({ ...myTasksQuery, enabled: !useIsGuest() });

/** Shows a new task at once to whoever has it now. `me`: the person's membership. */
export async function addTask(task: NewTask, me: string): Promise<Task> {
  const added = await tasksApi.create(task);
  const isMine = (added.assignee ?? added.createdBy).membershipId === me;
  const listed = appQueryCache.getQueryData(myTasksQuery.queryKey);
  // What it takes the place of has to go from the list too: its live event tells.
  const isAlone = task.insteadOf.length === 0;
  if (isMine && isAlone && listed && !listed.data.some(({ id }) => id === added.id)) {
    await showAnswer(myTasksQuery, { ...listed, data: [...listed.data, added] });
  }
  return added;
}
