/**
 * One way in for everything that people are to hear of. An area calls `notify` in the write in which something happens;
 * cards, notifications, pushes and e-mails follow from that:
 *
 *     notify({ organizationId, actorId, ticketId, to: { assigned: [membershipId] } });
 *
 * News hold ids, never words: those are read when somebody looks, with the rights that they have then.
 */
import type { NewsKind } from '#shared/vocabulary/notifications.ts';
import { fromAreas } from './areas.ts';

export type News = {
  organizationId: string;
  /** Whom it concerns, by membership. Whoever stands under several kinds hears of it once, as the first of them. */
  to: { readonly [Kind in NewsKind]?: readonly string[] };
  /** They want to be told of every message there: they get a push, and no notification that waits for them. */
  following?: readonly string[];
  /** Who caused it, and knows. */
  actorId?: string | null;
  messageId?: string;
  ticketId?: string;
  mailboxId?: string;
  /** It also comes through quiet hours and pauses. */
  urgent?: boolean;
  /** It waits among their notifications and taps nobody on the shoulder: they were told of others just now. */
  silent?: boolean;
};

/** Part of a write. */
export function notify(news: News): void {
  for (const [, take] of fromAreas('takeNews')) take(news);
}
