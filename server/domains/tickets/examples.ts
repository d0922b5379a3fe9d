/*
 * Makes a real record for each route pattern and returns the id that fills the pattern's last
 * parameter. Routes below a ticket receive the id of a ticket made before and add a message,
 * reminder or hold to it, while the code's route makes its own mailbox and ticket. Mailboxes are
 * made with the asking member in them.
 */
import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addMessage } from './messages/messages.ts';
import { makeTicket } from './public/testing.ts';
import { holdReply } from './replies/holds.ts';
import { addReminder, remindersOf } from './ticket/reminders.ts';

export const examples: Examples = {
  own: {
    '/tickets/:ticket': ({ organizationId, membershipId }) =>
      makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [{ membershipId }]) }),
    '/tickets/:ticket/messages/:message': (_, { ticket = '' }) =>
      write(() => addMessage(ticket, { kind: 'out', via: 'email', text: 'At ten.', delivery: 'sent' })),
    '/tickets/:ticket/reminders/:reminder': ({ membershipId }, { ticket = '' }) => {
      // The random time tells this reminder from others on the same ticket, as it is found again
      // by that time below.
      const at = fromNow(Math.random() * 1e9);
      write(() => addReminder(ticket, membershipId, at));
      // The result of addReminder is not used, so the id comes from the member's list.
      return remindersOf(ticket, membershipId).find((reminder) => reminder.at === at)?.id ?? '';
    },
    '/codes/:code': ({ organizationId, membershipId }) => {
      const mailboxId = makeMailbox(organizationId, [{ membershipId }]);
      const ticketId = makeTicket(organizationId, { mailboxId });
      const id = randomUUID();
      const code = { company: 'Slate', code: '104422', sender: 'no-reply@slate.example' };
      // The message goes in first because the code's row refers to its id; both belong to the same
      // write.
      write(() => {
        const ticketMessageId = addMessage(ticketId, { kind: 'in', via: 'email', text: 'Your code: 104422' });
        const times = { at: now(), expiresAt: fromNow(600_000) };
        insert('oneTimeCodes', { id, organizationId, mailboxId, ticketMessageId, ...code, ...times });
      });
      return id;
    },
    '/tickets/:ticket/holds/:hold': ({ organizationId, membershipId }, { ticket = '' }) =>
      write(() =>
        holdReply({
          organizationId,
          ticketId: ticket,
          authorId: membershipId,
          sendAt: '2099-01-01T00:00:00.000Z',
          to: 'helen@mail.example',
          cc: [],
          text: 'At ten.',
          signature: null,
          fileIds: [],
          then: 'waiting',
          scheduled: true,
        }),
      ),
  },
};
