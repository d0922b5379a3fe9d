import type { Examples } from '#server/core/testing.ts';
import { makeMeeting } from './public/testing.ts';

export const examples: Examples = {
  own: { '/sibbo/meetings/:meeting': (person) => makeMeeting(person) },
};
