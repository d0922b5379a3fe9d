/**
 * One way in for everything that people are to hear of. An area calls `notify` in the write in which something happens;
 * cards, notifications, pushes and e-mails follow from that:
 *
 *     notify({ organizationId, actorId, ticketId, to: { assigned: [membershipId] } });
 *
 * News hold ids, never words: those are read when somebody looks, with the rights that they have then.
 */
import { fromAreas } from './areas.ts';
import type { News } from './domain.ts';

/** Part of a write. */
export function notify(news: News): void {
  for (const [, take] of fromAreas('takeNews')) take(news);
}
