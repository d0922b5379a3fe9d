/** Putting a ticket off: for everyone until a time, or for oneself with a reminder. */
import { nowInMs } from '#server/core/clock.ts';
import { run, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { reminderRule, snoozeRule } from '#shared/rules/tickets.ts';
import { visibleTicket } from '../public/access.ts';
import { tellOfTicket } from './changes.ts';
import { changed } from './edit-routes.ts';
import type { Doer } from './events.ts';
import { addReminder, ownReminder } from './reminders.ts';
import { needSnoozable, snoozeTicket, wakeTicket } from './snooze.ts';

/**
 * `as const` keeps 'ticket.work' a literal type where this is spread into the routes below.
 */
const onTicket = { can: 'ticket.work', sees: { ticket: visibleTicket } } as const;

export const laterRoutes = [
  route('PUT', '/tickets/:ticket/snooze', { ...onTicket, body: snoozeRule }, ({ member, ticket, body }) =>
    changed(member, ticket.id, (by) => snooze(ticket.id, body.until, by)),
  ),
  route(
    'POST',
    '/tickets/:ticket/reminders',
    { ...onTicket, body: reminderRule },
    ({ member, ticket, body }) =>
      changed(member, ticket.id, () => {
        // Has to come before the reminder is stored, as `addReminder` takes a time that has
        // passed. Its answer is not used: asking twice for one time adds nothing and is no error.
        needFuture(body.at, 'at');
        addReminder(ticket.id, member.membershipId, body.at);
      }),
  ),
  route(
    'DELETE',
    '/tickets/:ticket/reminders/:reminder',
    { can: 'ticket.work', sees: { ticket: visibleTicket, reminder: ownReminder } },
    ({ member, ticket, reminder }) =>
      changed(member, ticket.id, () => {
        // `ownReminder` has already matched the reminder to this ticket and this person, so the id
        // is enough here. The job scheduled for it stays; it finds no row when it runs, and tells
        // nobody.
        run(sql`delete from ticketReminders where id = ${reminder.id}`);
        tellOfTicket(ticket.id);
      }),
  ),
];

/**
 * A null time brings the ticket back. `how` is left undefined, so that the event reads as a
 * person's doing and not as the customer's or the clock's.
 */
function snooze(id: string, until: string | null, by: Doer): void {
  if (until === null) {
    wakeTicket(id, undefined, by);
    return;
  }
  // Both checks throw, and both must come first: `snoozeTicket` itself looks neither at the clock
  // nor at whether the ticket is still open.
  needFuture(until, 'until');
  needSnoozable(id);
  snoozeTicket(id, until, by);
}

function needFuture(time: string, field: string): void {
  // The present moment itself is refused. So is a text that is no date: it parses to NaN, which is
  // greater than nothing.
  if (Date.parse(time) > nowInMs()) return;
  throw new Refusal(422, 'invalid', 'Choose a time in the future.', [field]);
}
