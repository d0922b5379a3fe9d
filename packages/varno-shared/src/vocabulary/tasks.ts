import type { Task, TaskStep } from '../records/tasks.ts';

/** Lengths of a task's title and of each step, the most steps (and those of a draft), and new tasks in an hour. */
export const taskLimits = {
  title: 200,
  step: 200,
  steps: 10,
  draftSteps: 6,
  addedPerHour: 60,
} as const;

export const nextDueOf = (steps: readonly TaskStep[]): string | null =>
  steps.flatMap(({ done, dueOn }) => (done || dueOn === null ? [] : dueOn)).toSorted()[0] ?? null;

/** A task once it was ticked, with all its steps, or one of them: the last step ticks the task. */
export function ticked<Ticked extends Pick<Task, 'status' | 'steps' | 'nextDue'>>(
  task: Ticked,
  done: boolean,
  stepId?: string,
): Ticked {
  const steps = task.steps.map((step) =>
    stepId === undefined || step.id === stepId ? { ...step, done } : step,
  );
  const isDone = stepId === undefined ? done : steps.every((step) => step.done);
  return { ...task, steps, status: isDone ? 'done' : 'open', nextDue: nextDueOf(steps) };
}

/** How much of the tasks is done: each step counts, and a task without steps once. */
export function taskProgress(tasks: readonly Pick<Task, 'status' | 'steps'>[]): {
  done: number;
  all: number;
} {
  const parts = tasks.flatMap(({ status, steps }) =>
    steps.length > 0 ? steps.map(({ done }) => done) : [status === 'done'],
  );
  return { done: parts.filter(Boolean).length, all: parts.length };
}

type Assigned = Pick<Task, 'assignee'>;
export type TaskGroup<Grouped extends Assigned = Task> = {
  /** Of the person who has them; null for tasks that nobody has. */
  id: string | null;
  name: string | null;
  tasks: Grouped[];
};

/** By the people who have them, in the order in which each comes first. What nobody has stands last. */
export function groupTasksByAssignee<Grouped extends Assigned>(
  tasks: readonly Grouped[],
): TaskGroup<Grouped>[] {
  const groups = Map.groupBy(tasks, ({ assignee }) => assignee?.membershipId ?? null);
  return [...groups]
    .map(([id, theirs]) => ({ id, name: theirs[0]?.assignee?.name ?? null, tasks: theirs }))
    .toSorted((one, other) => Number(one.id === null) - Number(other.id === null));
}

/** The server names the task that gathers what is left of a meeting, with a number where a meeting has several. */
export function matchMeetingFollowUps(title: string): { n: number | null } | null {
  const found = /^Follow-ups from the meeting(?: \((\d{1,3})\))?$/.exec(title);
  return found && { n: found[1] === undefined ? null : Number(found[1]) };
}
