/*
 * Writes one trivia question for the given organization and returns its id, for a route that names
 * a question. The right answer is the first of the four, hence correct is 0.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  team: {
    '/recess/trivia-questions/:question': ({ organizationId }) => {
      const id = randomUUID();
      const answers = JSON.stringify(['Tea', 'Coffee', 'Water', 'Soup']);
      write(() =>
        insert('triviaQuestions', {
          id,
          organizationId,
          question: 'What is in the kettle?',
          answers,
          correct: 0,
          createdAt: now(),
        }),
      );
      return id;
    },
  },
};
