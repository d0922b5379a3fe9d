/** Tasks as a person sees them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { MessageCard } from '#server/core/message-card.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { Task, TaskStep, TasksCard } from '#shared/records/tasks.ts';
import { nextDueOf } from '#shared/vocabulary/tasks.ts';

/** The messages that show the tasks of a meeting. */
const shownBy = sql`from messages join messageCards on messageId = messages.id
    where messageCards.name = 'tasks' and recordId = tasks.meetingId`;

/** Whoever has it or made it, and everyone who reads it in chat. Drafts are their maker's alone. */
export const reachableTasks = (member: Member): Sql =>
  sql`tasks.organizationId = ${member.organizationId} and (createdById = ${member.membershipId}
      or (status <> 'draft' and (assigneeId = ${member.membershipId}
        or exists (select 1 ${shownBy} and ${readableMessages(member)}))))`;

/**
 * What deciding about a task takes: who has it, who made it, its status and its meeting.
 */
type TaskRow = Pick<Task, 'status' | 'meetingId'> & { assigneeId: string | null; createdById: string };

export const reachableTask = recordOf<TaskRow>(sql`tasks`, reachableTasks, 'This task is not here any more.');

/**
 * The condition ties the step to the task of the same path, so the id of another task's step finds
 * nothing. Without it, the right to one task would open the steps of others. The member is left
 * out, because the route's task finder has settled that.
 */
export const stepOfTask = recordOf(
  sql`taskSteps`,
  (_, { task }) => sql`taskId = ${task}`,
  'This step is not here any more.',
);

/** What nobody has yet, whoever reads it can tick or take. */
export const mayChange = (
  { membershipId, guest }: Member,
  { assigneeId, createdById }: Pick<TaskRow, 'assigneeId' | 'createdById'>,
): boolean => !guest && (assigneeId === null || assigneeId === membershipId || createdById === membershipId);

/**
 * assigneeName is null when nobody has the task, and postedIn when no message shows it. The
 * maker's name comes through inner joins and is there in each row.
 */
type Row = TaskRow & {
  id: string;
  revision: number;
  title: string;
  clientName: string | null;
  assigneeName: string | null;
  makerName: string;
  postedIn: string | null;
};

/** `which` is a condition, and may end with an order. */
export function tasksWhere(reader: Member, which: Sql): Task[] {
  // Reach is not checked here: `which` has to bring that, or the caller has to have settled it. It
  // stands last in the statement, so an order and a limit can follow the condition. As memberships
  // and users are joined in, a column such as id needs its table's name in front. The left joins
  // keep tasks that nobody has.
  const rows = all<Row>(
    sql`select tasks.*, assignees.displayName as assigneeName, makers.displayName as makerName,
          (select conversationId ${shownBy} limit 1) as postedIn
        from tasks
          left join memberships as assignee on assignee.id = assigneeId
          left join users as assignees on assignees.id = assignee.userId
          join memberships as maker on maker.id = createdById join users as makers on makers.id = maker.userId
        where ${which}`,
  );
  // One query fetches the steps of all the rows, instead of one for each task.
  const steps = stepsOf(rows.map(({ id }) => id));
  return rows.map((row) => {
    const { id, title, status, assigneeId, assigneeName, createdById, clientName, postedIn, meetingId } = row;
    // A task without steps has no entry in the map.
    const its = steps.get(id) ?? [];
    return {
      id,
      revision: row.revision,
      title,
      status,
      steps: its,
      client: clientName === null ? null : { name: clientName },
      nextDue: nextDueOf(its),
      crm: null,
      assignee: personOf(assigneeId, assigneeName),
      createdBy: { membershipId: createdById, name: row.makerName },
      posted: postedIn === null ? null : { conversationId: postedIn },
      meetingId,
      can: { change: mayChange(reader, row) },
    };
  });
}

/**
 * Without an id there is nobody; an id whose name was not found still gives a person, with an
 * empty name.
 */
const personOf = (membershipId: string | null, name: string | null): NamedPerson | null =>
  membershipId === null ? null : { membershipId, name: name ?? '' };

/**
 * Rows come in the order of rowKey and grouping keeps it. From t1 A 1, t2 B 0, t1 C 0 come t1 with
 * A done and C not, and t2 with B not done. SQLite stores `done` as a number, which becomes a
 * boolean here.
 */
function stepsOf(taskIds: readonly string[]): Map<string, TaskStep[]> {
  const rows = all<Omit<TaskStep, 'done'> & { taskId: string; done: number }>(
    sql`select id, taskId, text, done, dueOn from taskSteps where taskId in ${anyOf(taskIds)} order by rowKey`,
  );
  const steps = rows.map(({ taskId, done, ...step }) => ({ taskId, step: { ...step, done: done === 1 } }));
  return new Map(
    [...Map.groupBy(steps, ({ taskId }) => taskId)].map(([id, its]) => [id, its.map(({ step }) => step)]),
  );
}

/**
 * The reader only decides what `can` says, not whether the task is found. Check reach before
 * calling this.
 */
export function taskFor(reader: Member, id: string): Task {
  const [task] = tasksWhere(reader, sql`tasks.id = ${id}`);
  if (!task) throw notFound('This task is not here any more.');
  return task;
}

export const tasksCard: MessageCard<TasksCard> = {
  inPlaceOfText: true,
  // Starts from the meetings, so one whose posted tasks are all gone still gets a card with an
  // empty list, while an unknown id gets no entry. Drafts are left out even for their host. The
  // list is the same for all readers and only `can` differs, so whether somebody may see the card
  // has to be settled before.
  read: (reader, meetingIds) => {
    const meetings = all<{ id: string; at: string | null }>(
      sql`select id, at from taskMeetings where id in ${anyOf(meetingIds)}`,
    );
    const tasks = Map.groupBy(
      tasksWhere(reader, sql`meetingId in ${anyOf(meetingIds)} and status <> 'draft' order by tasks.rowKey`),
      ({ meetingId }) => meetingId,
    );
    return new Map(meetings.map(({ id, at }) => [id, { tasks: tasks.get(id) ?? [], meetingAt: at }]));
  },
};
