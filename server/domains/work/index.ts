/**
 * What people have to do: tasks that they write, and those that meetings leave behind.
 *
 * public/meeting-tasks.ts  a meeting's tasks, from drafts to the message that shows them
 * tasks.ts                 who reaches a task and what they get of it
 * changes.ts               ticks, steps, and whose it is
 * my-work.ts               what waits for a person, from all areas
 */
import { fromNow } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import { findClients } from '#server/domains/crm/public/clients.ts';
import { isCrmConnected } from '#server/domains/crm/public/link.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import type { FoundClients } from '#shared/records/crm.ts';
import type { MyTasks } from '#shared/records/tasks.ts';
import { crmClientsQuery } from '#shared/rules/crm.ts';
import { ownDayQuery } from '#shared/rules/own-day.ts';
import { newStepRule, newTaskRule, stepChangeRule, taskChangeRule } from '#shared/rules/tasks.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { addStep, addTask, changeStep, changeTask, handBackTasks } from './changes.ts';
import { writeDemoTasks } from './demo.ts';
import { myWorkOf } from './my-work.ts';
import { workTables } from './tables.ts';
import { mayChange, reachableTask, reachableTasks, stepOfTask, tasksCard, tasksWhere } from './tasks.ts';

/**
 * Reach is settled before rights: a task that the member cannot see is answered as not here, and
 * one that they see but somebody else has as forbidden. The routes that change a task or its steps
 * name this finder under `sees`, so their handlers start from a task that the member may change.
 */
const changeableTask: Finder<ReturnType<typeof reachableTask>> = (id, member) => {
  const task = reachableTask(id, member);
  if (!mayChange(member, task)) throw forbidden('This task is somebody else’s.');
  return task;
};

/** Whoever ticks one after the other finds each where it was. */
const TICKED_STAYS_MS = 60_000;

/**
 * The four changing routes run their work inside write(), which the functions of changes.ts leave
 * to their caller here. The step route needs both finders: one settles the right to the task, the
 * other that the step belongs to that task.
 */
export const domain: Domain = {
  name: 'work',
  after: ['notifications'],
  tables: workTables,
  demo: writeDemoTasks,
  messageCards: { tasks: tasksCard },
  atEnd: { membership: ({ membershipId }) => handBackTasks(membershipId) },
  exports: {
    // Both exports are cut down by reachableTasks, so the reader finds their own drafts in them
    // but nobody else's. Steps have no rule of their own and follow their task through the join.
    Tasks: (reader) =>
      sql`select id, title, status, ${memberName(sql`assigneeId`)} as assignee, ${memberName(sql`createdById`)} as madeBy,
            clientName as client, createdAt, doneAt
          from tasks where ${reachableTasks(reader)} order by rowKey`,
    'Steps of tasks': (reader) =>
      sql`select taskId as task, text, done, dueOn from taskSteps join tasks on tasks.id = taskId
          where ${reachableTasks(reader)} order by taskSteps.rowKey`,
  },
  notExported: ['taskMeetings'],
  routes: [
    route('GET', '/my-work', { query: ownDayQuery }, ({ member, query }) =>
      myWorkOf(member, zoneFor(member, query.tz)),
    ),
    route('GET', '/tasks/mine', {}, ({ member }): MyTasks => {
      const { membershipId } = member;
      // A task that Ann makes for Ben is in his list and not in hers; one without an assignee
      // stays with its maker. The outer brackets matter, because the condition is joined to
      // another with `and`, which binds tighter than `or`.
      const isTheirs = sql`(assigneeId = ${membershipId} or (assigneeId is null and createdById = ${membershipId}))`;
      // A task ticked 59 seconds ago is still listed, one ticked 61 seconds ago is not. Drafts
      // match neither half, so they stay out even for their maker.
      const isShown = sql`(status = 'open' or (status = 'done' and doneAt > ${fromNow(-TICKED_STAYS_MS)}))`;
      return {
        data: tasksWhere(member, sql`${isTheirs} and ${isShown} order by tasks.rowKey`),
        added: all<{ clientKey: string }>(
          sql`select clientKey from tasks
              where createdById = ${membershipId} and createdAt > ${fromNow(-HOUR_MS)} and clientKey is not null`,
        ).map(({ clientKey }) => clientKey),
        crm: isCrmConnected(member.organizationId),
      };
    }),
    route(
      'GET',
      '/tasks/clients',
      { query: crmClientsQuery },
      async ({ member, query }): Promise<FoundClients> => {
        // A refusal becomes an ordinary answer of the same shape, with its code as the state and
        // no clients, so that the page can tell why the list is empty. Other errors go on to the
        // caller.
        try {
          const found = await findClients(member, query.q, { insists: true });
          // Only id and name are passed on, whatever else the found clients carry.
          return { state: 'ok', data: found.map(({ id, name }) => ({ id, name })) };
        } catch (error) {
          if (error instanceof Refusal) return { state: error.code, data: [] };
          throw error;
        }
      },
    ),
    route('POST', '/tasks', { can: 'chat.use', body: newTaskRule }, ({ member, body }) =>
      write(() => addTask(member, body)),
    ),
    route(
      'PATCH',
      '/tasks/:task',
      { can: 'chat.use', sees: { task: changeableTask }, body: taskChangeRule },
      ({ member, task, body }) => write(() => changeTask(member, task.id, body)),
    ),
    route(
      'POST',
      '/tasks/:task/steps',
      { can: 'chat.use', sees: { task: changeableTask }, body: newStepRule },
      ({ member, task, body }) => write(() => addStep(member, task, body.text)),
    ),
    route(
      'PATCH',
      '/tasks/:task/steps/:step',
      { can: 'chat.use', sees: { task: changeableTask, step: stepOfTask }, body: stepChangeRule },
      ({ member, task, step, body }) => write(() => changeStep(member, task.id, step.id, body)),
    ),
  ],
};
