/** What a meeting leaves to do: its host sees the tasks as drafts, and posts them into a conversation. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, insert, sql, update } from '#server/core/database.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { Task } from '#shared/records/tasks.ts';

type Meeting = { id: string; organizationId: string; hostId: string; at: string | null };
type MeetingTask = Pick<Task, 'title'> & {
  assigneeId?: string | undefined;
  steps?: readonly { text: string; dueOn?: string; done?: boolean }[];
};

/** Part of a write. */
export function draftMeetingTasks(
  { id: meetingId, organizationId, hostId: createdById, at }: Meeting,
  tasks: readonly MeetingTask[],
): void {
  insert('taskMeetings', { id: meetingId, organizationId, at });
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
