import { emit } from '#server/core/live-events.ts';

/** Part of a write: their open pages read what they show of Sibbo again. */
export const tellPerson = (membershipId: string): void =>
  emit({ membershipIds: [membershipId] }, { type: 'sibbo' });
