/** What colleagues put under a customer's e-mail. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { tellOfTicket } from './changes.ts';

/** Part of a write. */
export function addReaction(
  { membershipId }: Member,
  ticketId: string,
  messageId: string,
  emoji: string,
): void {
  // Both ids must match: a message of another ticket counts as not found, and so do the team's own
  // replies and chat messages.
  const email = get(
    sql`select 1 from ticketMessages
        where id = ${messageId} and ticketId = ${ticketId} and kind = 'in' and via = 'email'`,
  );
  if (!email) throw notFound('This email is not here any more.');
  // Where the same reaction already stands, the insert does nothing and raises no error, so a
  // double click is harmless.
  run(
    sql`insert into messageReactions (messageId, emoji, membershipId, at)
        values (${messageId}, ${emoji}, ${membershipId}, ${now()}) on conflict do nothing`,
  );
  tellOfTicket(ticketId);
}

/** Part of a write: one's own. */
export function removeReaction(
  { membershipId }: Member,
  ticketId: string,
  messageId: string,
  emoji: string,
): void {
  // The subquery ties the message to the given ticket, so an id from elsewhere deletes nothing.
  // Unlike adding, this does not throw when there is nothing to remove, and the ticket is told of
  // either way.
  run(
    sql`delete from messageReactions where messageId = ${messageId} and emoji = ${emoji}
          and membershipId = ${membershipId} and messageId in (select id from ticketMessages where ticketId = ${ticketId})`,
  );
  tellOfTicket(ticketId);
}
