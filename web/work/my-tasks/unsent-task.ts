import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { unsentKeys, unsentStore } from '#web/foundation/device/unsent.ts';
import { keptAttempts } from '#web/foundation/send-once.ts';
import type { NewTask } from '../public/queries.ts';
import type { TaskClient } from './task-client-field.tsx';

/** Where the device keeps a task that somebody has begun to write. */
export const NEW_TASK = 'new-task';

export type TaskForm = {
  title: string;
  steps: string;
  who: string;
  client: TaskClient | null;
};

/** `me`: the person's membership. */
export const emptyTask = (me: string): TaskForm => ({ title: '', steps: '', who: me, client: null });

export const isTaskBegun = (membershipId: string | undefined): boolean =>
  membershipId !== undefined && unsentKeys(`${NEW_TASK}.${membershipId}`).length > 0;

/** As it was sent. With a `refusal` it waits for its writer, who changes it. */
export type Unanswered = NewTask & { refusal?: string };

const NONE: { tasks: readonly Unanswered[] } = { tasks: [] };

/** Tasks whose answers got lost: nobody knows yet whether the server has them. */
export const unansweredTasks = (me: string) => unsentStore(`unanswered-tasks.${me}`, NONE);

export const setAside = (me: string, task: NewTask): void =>
  unansweredTasks(me).set(({ tasks }) => ({ tasks: [...tasks, task] }));

export const forgetUnanswered = (me: string, { clientKey }: Attempt): void =>
  unansweredTasks(me).set(({ tasks }) => ({ tasks: tasks.filter((task) => task.clientKey !== clientKey) }));

export const noteRefusal = (me: string, { clientKey }: Attempt, refusal: string): void =>
  unansweredTasks(me).set(({ tasks }) => ({
    tasks: tasks.map((task) => (task.clientKey === clientKey ? { ...task, refusal } : task)),
  }));

/** Back into the form: what becomes of it there takes the place of what was sent. */
export function writeAgain(me: string, task: Unanswered): void {
  const { clientKey, insteadOf, title, steps, assigneeId, client } = task;
  const form = `${NEW_TASK}.${me}`;
  unsentStore(form, emptyTask(me)).set({ title, steps: steps.join('\n'), who: assigneeId ?? '', client });
  const sent = JSON.stringify({ title, steps, assigneeId, client });
  keptAttempts(form).set({ keys: [...insteadOf, clientKey], sent, at: Date.now() });
  forgetUnanswered(me, task);
}
