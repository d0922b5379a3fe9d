/** Makes tickets for tests, each with one e-mail from its customer unless it is internal. */
import { write } from '#server/core/database.ts';
import { addMessage, type NewMessage } from '../messages/messages.ts';
import { type NewTicket, openTicket } from '../ticket/open-ticket.ts';

export function makeTicket(
  organizationId: string,
  ticket: Partial<NewTicket> = {},
  message: Partial<NewMessage> = {},
): string {
  return write(() => {
    const customer = { customerName: 'Helen Ashworth', customerEmail: 'helen@mail.example' };
    const id = openTicket(
      { organizationId, subject: 'No hot water', ...(!ticket.internal && customer), ...ticket },
      { from: ticket.internal ? 'inbox' : 'email' },
      {},
      message.at,
    );
    const from = { name: customer.customerName, email: customer.customerEmail };
    if (!ticket.internal) {
      addMessage(id, { kind: 'in', via: 'email', from, text: 'Could someone come today?', ...message });
    }
    return id;
  });
}

/** Another message on it: the customer's, unless told otherwise. */
export const addTestMessage = (ticketId: string, message: Partial<NewMessage>): string =>
  write(() => addMessage(ticketId, { kind: 'in', via: 'email', text: 'Hello', ...message }));

/** Otherwise the index follows within a second. */
export { takeApart } from '../inbox/words-apart.ts';
