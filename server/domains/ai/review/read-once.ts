/**
 * What was read of a ticket's messages holds until somebody writes there. Everybody's pages ask for the review each minute, so
 * each ticket is read once, however many ask.
 */
export type Written = { id: string; messageCount: number; lastMessageAt: string };

const MOST_KEPT = 20_000;

export function readOnce<Found>() {
  const known = new Map<string, { state: string; found: Found }>();
  const stateOf = ({ messageCount, lastMessageAt }: Written) => `${messageCount} ${lastMessageAt}`;
  return {
    /** Undefined when it has to be read, also again: only so many are kept. */
    of(ticket: Written): Found | undefined {
      const last = known.get(ticket.id);
      return last?.state === stateOf(ticket) ? last.found : undefined;
    },
    keep(ticket: Written, found: Found): Found {
      const [oldest] = known.size >= MOST_KEPT ? known.keys() : [];
      if (oldest !== undefined) known.delete(oldest);
      known.set(ticket.id, { state: stateOf(ticket), found });
      return found;
    },
  };
}
