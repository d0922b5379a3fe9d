import { emit } from '#server/core/live-events.ts';
import type { HoldRow } from './hold-row.ts';

/** Part of a write: a reply that somebody has scheduled is new, moved or gone. They have a list of them. */
export function tellWriter({ scheduled, authorId }: Pick<HoldRow, 'scheduled' | 'authorId'>): void {
  if (scheduled && authorId) emit({ membershipIds: [authorId] }, { type: 'scheduled_email' });
}
