/**
 * Each reply goes once. Its writer cannot tell a request that was lost from one whose answer was: they send it again
 * under the same key, or changed, under a new key and with the keys of what it takes the place of. `withId` cannot do it: what has left
 * is not put right, but told to its writer.
 */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { HoldRow } from './hold-row.ts';
import { undoHold } from './holds.ts';
import { isStopped, rememberStopped } from './stopped-replies.ts';

type Attempt = { clientKey?: string; insteadOf?: readonly string[] };

/** Part of a write: calls `send` unless the reply is here already. */
export function sendOnce(
  member: Member,
  ticketId: string,
  { clientKey, insteadOf = [] }: Attempt,
  send: () => void,
): void {
  if (clientKey !== undefined) {
    if (earlierOf(member, ticketId, clientKey)) return;
    if (isStopped(member, ticketId, clientKey)) {
      throw new Refusal(
        409,
        'stopped',
        'This email was taken back before it went. Send it again if it should go.',
      );
    }
  }
  for (const earlier of insteadOf) stopEarlier(member, ticketId, earlier);
  send();
}

function stopEarlier(member: Member, ticketId: string, clientKey: string): void {
  const earlier = earlierOf(member, ticketId, clientKey);
  if (earlier === 'sent') {
    const message =
      'What you wrote before is on the ticket already. Read it above, then send this too if it should go.';
    throw new Refusal(409, 'sent', message);
  }
  const { organizationId, membershipId } = member;
  if (earlier) undoHold(earlier, member, true);
  // It may still be on its way.
  else if (!isStopped(member, ticketId, clientKey)) {
    const writer = { stoppedById: membershipId, authorId: membershipId };
    rememberStopped({ organizationId, ticketId, clientKey, ...writer });
  }
}

/** What became of a request under this key: a reply that waits, one that has left, or nothing. */
function earlierOf(
  { membershipId }: Member,
  ticketId: string,
  clientKey: string,
): HoldRow | 'sent' | undefined {
  const same = sql`ticketId = ${ticketId} and authorId = ${membershipId} and clientKey = ${clientKey}`;
  if (get(sql`select 1 from ticketMessages where ${same}`)) return 'sent';
  return get<HoldRow>(sql`select * from ticketHolds where ${same}`);
}
