/*
 * Stores a task and a step for the member it is given, each in a write of its own, and returns the
 * new id. The step needs the id of a stored task, since its row points there.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  own: {
    '/tasks/:task': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      const people = { assigneeId: membershipId, createdById: membershipId };
      write(() => insert('tasks', { id, organizationId, title: 'Buy tea', ...people, createdAt: now() }));
      return id;
    },
    '/tasks/:task/steps/:step': ({ organizationId }, { task = '' }) => {
      const id = randomUUID();
      write(() => insert('taskSteps', { id, organizationId, taskId: task, text: 'Green tea' }));
      return id;
    },
  },
};
