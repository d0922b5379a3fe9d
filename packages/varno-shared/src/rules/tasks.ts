/*
 * Checks what is sent to create or change tasks and their steps. Titles, steps and client names
 * share one text builder, which folds white space before it measures. Both change rules share one
 * test that refuses a change with nothing in it.
 */
import { z } from 'zod';
import { taskLimits } from '../vocabulary/tasks.ts';
import { inEnglish } from '../words.ts';
import { attempt, clientKey, id, lengthWithin } from './form.ts';

/** Text of one line: every run of white space becomes one space. */
const taskText = (most: number) =>
  z
    .string()
    .overwrite((typed) => typed.replace(/\s+/g, ' ').trim())
    .check(lengthWithin(1, most));

const title = taskText(taskLimits.title);
const step = taskText(taskLimits.step);

/**
 * Only the title is required. Without the rest, a task has no steps, no assignee and no client.
 */
export const newTaskRule = z.object({
  title,
  steps: z.array(step).max(taskLimits.steps).default([]),
  assigneeId: id.nullable().default(null),
  client: z
    .object({ crmId: id, name: taskText(200) })
    .nullable()
    .default(null),
  clientKey: clientKey.optional(),
  insteadOf: attempt.insteadOf.default([]),
});
export type TaskCreateRequest = z.output<typeof newTaskRule>;

/**
 * Counts fields, not values: { assigneeId: null } has one and passes, {} has none. Unknown fields
 * do not count, as z.object has dropped them by then.
 */
const holdsSomething = (changes: object) => Object.keys(changes).length > 0;

/**
 * Null for assigneeId gives the task to nobody, which differs from leaving the field out. `done`
 * can go either way, but `removed` can only be true.
 */
export const taskChangeRule = z
  .object({
    title: title.optional(),
    assigneeId: id.nullable().optional(),
    done: z.boolean().optional(),
    removed: z.literal(true).optional(),
  })
  .refine(holdsSomething, inEnglish('nothing to change'));
export type TaskChangeRequest = z.output<typeof taskChangeRule>;

export const newStepRule = z.object({ text: step });

/**
 * A step's text cannot be changed here: { text: 'x' } alone is stripped to {} and refused.
 */
export const stepChangeRule = z
  .object({ done: z.boolean().optional(), removed: z.literal(true).optional() })
  .refine(holdsSomething, inEnglish('nothing to change'));
export type StepChangeRequest = z.output<typeof stepChangeRule>;
