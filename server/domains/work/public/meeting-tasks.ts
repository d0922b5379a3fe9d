/** What a meeting leaves to do: its host sees the tasks as drafts, and posts them into a conversation. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { Task } from '#shared/records/tasks.ts';
import { addStep } from '../changes.ts';
import { mayChange, reachableTask, tasksWhere } from '../tasks.ts';

type Meeting = { id: string; organizationId: string; hostId: string; at: string | null };
export type MeetingTask = Pick<Task, 'title'> & {
  assigneeId?: string | undefined;
  steps?: readonly { text: string; dueOn?: string; done?: boolean }[];
};

/** Part of a write. */
export function draftMeetingTasks(
  { id: meetingId, organizationId, hostId: createdById, at }: Meeting,
  tasks: readonly MeetingTask[],
): void {
  run(
    sql`insert or ignore into taskMeetings (id, organizationId, at) values (${meetingId}, ${organizationId}, ${at})`,
  );
  for (const { title, assigneeId, steps = [] } of tasks) {
    const id = randomUUID();
    const common = { organizationId, createdById, meetingId, createdAt: now() };
    insert('tasks', { id, title, status: 'draft', assigneeId, ...common });
    for (const step of steps) {
      insert('taskSteps', { id: randomUUID(), taskId: id, organizationId, ...step });
    }
  }
}

/** Part of a write: everyone who reads the conversation sees them there, and those who have one are told. */
export function postMeetingTasks(
  { id: meetingId, organizationId, hostId: authorId }: Omit<Meeting, 'at'>,
  conversationId: string,
  at?: string,
): string {
  const drafts = sql`meetingId = ${meetingId} and status = 'draft'`;
  const assigned = all<{ id: string }>(
    sql`select distinct assigneeId as id from tasks where ${drafts} and assigneeId is not null`,
  );
  update('tasks', { status: 'open' }, drafts);
  return addMessage(conversationId, {
    authorId,
    text: 'Tasks from the meeting',
    card: { name: 'tasks', recordId: meetingId },
    mentions: namedMembers(
      organizationId,
      assigned.map(({ id }) => id),
    ),
    ...(at !== undefined && { at }),
  });
}

/** Drafts are the host's alone; what was posted is shown with its ticks of now. */
export const meetingTasksFor = (host: Member, meetingId: string): Task[] =>
  tasksWhere(
    host,
    sql`meetingId = ${meetingId} and createdById = ${host.membershipId} order by tasks.rowKey`,
  );

/** `untouched`: drafts that their host has not changed. */
export function countDrafts(meetingId: string): { all: number; untouched: number; posted: number } {
  const counts = get<{ all: number; untouched: number; posted: number }>(
    sql`select coalesce(sum(status = 'draft'), 0) as "all", coalesce(sum(status = 'draft' and revision = 0), 0) as untouched,
          coalesce(sum(status <> 'draft'), 0) as posted
        from tasks where meetingId = ${meetingId}`,
  );
  return counts ?? { all: 0, untouched: 0, posted: 0 };
}

/** Part of a write. */
export const dropDrafts = (meetingId: string): number =>
  run(sql`delete from tasks where meetingId = ${meetingId} and status = 'draft'`);

/** Part of a write. */
export function addMeetingStep(
  host: Member,
  { meetingId, taskId }: { meetingId: string; taskId: string },
  text: string,
): void {
  const task = reachableTask(taskId, host);
  if (task.meetingId !== meetingId || !mayChange(host, task)) {
    throw notFound('This task is not here any more.');
  }
  addStep(host, task, text);
}
