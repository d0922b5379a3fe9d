/** What becomes of tasks. Each function is part of a write. */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, sql, update } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { tellOfCard } from '#server/domains/chat/public/cards.ts';
import { needColleagues } from '#server/domains/people/public/members.ts';
import type { Task } from '#shared/records/tasks.ts';
import type { StepChangeRequest, TaskChangeRequest, TaskCreateRequest } from '#shared/rules/tasks.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { taskLimits, ticked } from '#shared/vocabulary/tasks.ts';
import { taskFor } from './tasks.ts';

/**
 * Sending the same request twice gives one task: the `clientKey` leads the second one to the task
 * made by the first.
 */
export function addTask(member: Member, { clientKey, insteadOf, ...task }: TaskCreateRequest): Task {
  const { organizationId, membershipId: createdById } = member;
  const own = sql`createdById = ${createdById}`;
  const earlier = get<{ id: string }>(sql`select id from tasks where ${own} and clientKey = ${clientKey}`);
  // Comes before the hourly limit, so that repeating a request that had succeeded is not refused
  // as one too many.
  if (earlier) return taskFor(member, earlier.id);

  needColleagues(organizationId, task.assigneeId ? [task.assigneeId] : [], 'assigneeId');
  const lately = get<{ count: number }>(
    sql`select count(*) as count from tasks where ${own} and meetingId is null and createdAt > ${fromNow(-HOUR_MS)}`,
  );
  // Only tasks still in the table and not from a meeting count. The check runs before the insert,
  // so the task that reaches the limit is accepted and the next is refused.
  if (lately && lately.count >= taskLimits.addedPerHour) {
    throw new Refusal(429, 'busy', 'You have added many tasks within the hour. Wait a little.');
  }
  // Their answers were lost, and then its writer changed the words. What somebody has ticked since is a task of its own.
  const replaced = all<{ id: string }>(
    sql`select id from tasks where ${own} and clientKey in ${anyOf(insteadOf)} and revision = 0`,
  ).map((attempt) => taskFor(member, attempt.id));
  // The replaced tasks were read in full just before, as their people still have to be told once
  // the rows are gone.
  run(sql`delete from tasks where id in ${anyOf(replaced.map((attempt) => attempt.id))}`);
  const id = randomUUID();
  insert('tasks', {
    id,
    organizationId,
    title: task.title,
    assigneeId: task.assigneeId,
    createdById,
    clientId: task.client?.crmId,
    clientName: task.client?.name,
    clientKey,
    createdAt: now(),
  });
  for (const text of task.steps) insert('taskSteps', { id: randomUUID(), taskId: id, organizationId, text });
  const added = taskFor(member, id);
  // The new task goes first, because `tellOfTask` takes the meeting from the first state it is
  // given.
  tellOfTask(added, ...replaced);
  return added;
}

export function changeTask(member: Member, id: string, change: TaskChangeRequest): Task {
  // The state before the change is kept to the end, so that somebody who loses the task hears of
  // it as well.
  const before = taskFor(member, id);
  // Removing wins over whatever else the request holds, and answers with the task as it last was.
  if (change.removed) {
    run(sql`delete from tasks where id = ${id}`);
    tellOfTask(before);
    return before;
  }
  needColleagues(member.organizationId, change.assigneeId ? [change.assigneeId] : [], 'assigneeId');
  update('tasks', { title: change.title, assigneeId: change.assigneeId }, sql`id = ${id}`);
  if (change.done !== undefined) tick(before, change.done);
  return told(member, before);
}

export function addStep(member: Member, { id: taskId }: { id: string }, text: string): Task {
  const before = taskFor(member, taskId);
  // A draft has a limit of its own, and the message names the one that applied.
  const most = before.status === 'draft' ? taskLimits.draftSteps : taskLimits.steps;
  if (before.steps.length >= most) {
    throw new Refusal(422, 'invalid', `A task has at most ${most} steps.`, ['text']);
  }
  insert('taskSteps', { id: randomUUID(), taskId, organizationId: member.organizationId, text });
  // A task with a new step cannot stay done, so it opens again and loses its time of completion.
  if (before.status === 'done') update('tasks', { status: 'open', doneAt: null }, sql`id = ${taskId}`);
  return told(member, before);
}

export function changeStep(
  member: Member,
  taskId: string,
  stepId: string,
  { done, removed }: StepChangeRequest,
): Task {
  const before = taskFor(member, taskId);
  // If both are sent, removing wins. It leaves the task's status as it was, since only `tick`
  // works that out.
  if (removed) run(sql`delete from taskSteps where id = ${stepId}`);
  else if (done !== undefined) tick(before, done, stepId);
  return told(member, before);
}

/**
 * With a `stepId` one step is ticked, without it the task as a whole. `ticked` works out which
 * steps and what status follow, and this stores the result.
 */
function tick(task: Task, done: boolean, stepId?: string): void {
  if (task.status === 'draft') throw new Refusal(409, 'draft', 'This task was not posted yet.');
  const { id, steps, status } = ticked(task, done, stepId);
  for (const step of steps) update('taskSteps', { done: step.done }, sql`id = ${step.id}`);
  // `doneAt` is written only when the status changes, so ticking a task that is already done keeps
  // its first time.
  if (status !== task.status) {
    update('tasks', { status, doneAt: status === 'done' ? now() : null }, sql`id = ${id}`);
  }
}

/**
 * The common end of a change. Raising the revision from 0 also shields the task from `insteadOf`
 * in `addTask`, which replaces only untouched ones.
 */
function told(member: Member, before: Task): Task {
  run(sql`update tasks set revision = revision + 1 where id = ${before.id}`);
  const after = taskFor(member, before.id);
  tellOfTask(before, after);
  return after;
}

/** Their lists, and the message that shows the task. */
function tellOfTask(...states: readonly Task[]): void {
  // Taken from all the states: when a task passes from Ben to Ann, the one before names Ben and
  // the one after names Ann, and both lists refresh.
  const people = states.flatMap(({ assignee, createdBy }) => [assignee, createdBy]);
  // A missing assignee or maker becomes an empty array, which `flatMap` drops, and the set tells
  // each person once.
  const membershipIds = new Set(people.flatMap((person) => person?.membershipId ?? []));
  emit({ membershipIds: [...membershipIds] }, { type: 'tasks' });
  const meetingId = states[0]?.meetingId;
  if (meetingId) tellOfCard({ name: 'tasks', recordId: meetingId });
}

/** Somebody has left the team: what they had left to do is nobody's again. */
export function handBackTasks(membershipId: string): void {
  // One statement both changes the tasks and returns whom to tell. Finished tasks keep their
  // assignee, as a record of who had them.
  const tasks = all<{ createdById: string; meetingId: string | null }>(
    sql`update tasks set assigneeId = null, revision = revision + 1 where assigneeId = ${membershipId} and status <> 'done'
        returning createdById, meetingId`,
  );
  if (tasks.length === 0) return;
  // Several tasks by one maker, or from one meeting, lead to a single event or card update each.
  const makers = new Set(tasks.map(({ createdById }) => createdById));
  emit({ membershipIds: [...makers] }, { type: 'tasks' });
  const meetings = new Set(tasks.flatMap(({ meetingId }) => meetingId ?? []));
  for (const recordId of meetings) tellOfCard({ name: 'tasks', recordId });
}
