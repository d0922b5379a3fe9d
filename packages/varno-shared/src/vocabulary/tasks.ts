/** Lengths of a task's title and of each step, the most steps (and those of a draft), and new tasks in an hour. */
export const taskLimits = { title: 200, step: 200, steps: 10, draftSteps: 6, addedPerHour: 60 } as const;
