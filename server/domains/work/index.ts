/**
 * What people have to do: tasks that they write, and those that meetings leave behind.
 *
 * public/meeting-tasks.ts  a meeting's tasks, from drafts to the message that shows them
 * tasks.ts                 who reaches a task and what they get of it
 * changes.ts               ticks, steps, and whose it is
 * my-work.ts               what waits for a person, from all areas
 */
import { fromNow } from '#server/core/clock.ts';
import { sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { forbidden } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import type { MyTasks } from '#shared/records/tasks.ts';
import { newStepRule, newTaskRule, stepChangeRule, taskChangeRule } from '#shared/rules/tasks.ts';
import { addStep, addTask, changeStep, changeTask, handBackTasks } from './changes.ts';
import { writeDemoTasks } from './demo.ts';
import { myWorkOf } from './my-work.ts';
import { workTables } from './tables.ts';
import { mayChange, reachableTask, stepOfTask, tasksCard, tasksWhere } from './tasks.ts';

const changeableTask: Finder<ReturnType<typeof reachableTask>> = (id, member) => {
  const task = reachableTask(id, member);
  if (!mayChange(member, task)) throw forbidden('This task is somebody else’s.');
  return task;
};

/** Whoever ticks one after the other finds each where it was. */
const TICKED_STAYS_MS = 60_000;

export const domain: Domain = {
  name: 'work',
  after: ['notifications'],
  tables: workTables,
  demo: writeDemoTasks,
  messageCards: { tasks: tasksCard },
  atEnd: { membership: ({ membershipId }) => handBackTasks(membershipId) },
  exports: {
    Tasks: (organizationId) =>
      sql`select title, status, assignees.displayName as assignee, clientName as client, tasks.createdAt, doneAt
          from tasks left join memberships on memberships.id = assigneeId
            left join users as assignees on assignees.id = userId
          where tasks.organizationId = ${organizationId} and status <> 'draft' order by tasks.rowKey`,
  },
  routes: [
    route('GET', '/my-work', {}, ({ member }) => myWorkOf(member)),
    route('GET', '/tasks/mine', {}, ({ member }): MyTasks => {
      const { membershipId } = member;
      const isTheirs = sql`(assigneeId = ${membershipId} or (assigneeId is null and createdById = ${membershipId}))`;
      const isShown = sql`(status = 'open' or (status = 'done' and doneAt > ${fromNow(-TICKED_STAYS_MS)}))`;
      return { data: tasksWhere(member, sql`${isTheirs} and ${isShown} order by tasks.rowKey`), crm: false };
    }),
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
