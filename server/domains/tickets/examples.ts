import { write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addMessage } from './messages/messages.ts';
import { makeTicket } from './public/testing.ts';
import { holdReply } from './replies/holds.ts';

export const examples: Examples = {
  own: {
    '/tickets/:ticket': ({ organizationId, membershipId }) =>
      makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [{ membershipId }]) }),
    '/tickets/:ticket/messages/:message': (_, { ticket = '' }) =>
      write(() => addMessage(ticket, { kind: 'out', via: 'email', text: 'At ten.', delivery: 'sent' })),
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
