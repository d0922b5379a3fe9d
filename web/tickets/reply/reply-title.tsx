/** What the head and the foot of a reply say: who reads it, and where. */
import type { ReactNode } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { translate, translateAround } from '#web/foundation/words.ts';
import { mailboxLabel } from '../labels.ts';
import { customerLabel } from '../public/customer-label.ts';
import { recipientName } from './recipients.ts';

/** As it is read out. */
export function replyTitle(ticket: Ticket, to: string): string {
  // An app reply is told apart first, so a ticket with both `product` and `liveChat` reads as an
  // app reply.
  const { product, liveChat } = ticket;
  const customer = customerLabel(ticket);
  if (product) {
    return translate('Reply to {customer} in the {product} app', {
      customer,
      product: reportProducts[product],
    });
  }
  if (liveChat) return translate('Live chat reply to {customer}', { customer });
  // `to` may still be empty, and the title then says 'the customer' in the person's language.
  return translate('Email to {email}', { email: to || translate('the customer') });
}

type TitleProps = { ticket: Ticket; to: string };

/**
 * App and chat replies have no mailbox to name, so they show the plain words of `replyTitle`. An
 * e-mail names the mailbox as well and sets the address in bold.
 */
export function ReplyTitle({ ticket, to }: TitleProps) {
  if (ticket.product || ticket.liveChat) return <p>{replyTitle(ticket, to)}</p>;
  const around = translateAround('Email to {email} from {mailbox}', 'email', { mailbox: mailboxOf(ticket) });
  return <p>{withStrong(around, to || translate('the customer'))}</p>;
}

/**
 * On app and chat tickets `to` is passed over for the customer's own address, and without one the
 * bold part stays empty.
 */
export function DraftTitle({ ticket, to }: TitleProps) {
  const { product, liveChat, customer } = ticket;
  const email = product || liveChat ? customer?.email : to;
  const around = translateAround('Draft to {email} from {mailbox}', 'email', { mailbox: mailboxOf(ticket) });
  return <p>{withStrong(around, email ?? '')}</p>;
}

const mailboxOf = ({ mailbox }: Ticket) => (mailbox ? mailboxLabel(mailbox) : translate('the mailbox'));

/**
 * Takes the words before and after the place of the address, since a translated sentence may put
 * it anywhere. `dir="auto"` lets the address keep its own direction inside a sentence that runs
 * the other way.
 */
function withStrong([before, after]: readonly string[], strong: string): ReactNode {
  return (
    <>
      {before}
      <b dir="auto">{strong}</b>
      {after}
    </>
  );
}

/** `signature`: whose words end it. */
export function replyHint(ticket: Ticket, to: string, signature: string): string | undefined {
  const { product, liveChat, messages } = ticket;
  if (!product && !liveChat) {
    return translate('{customer} receives this, with your name and {signature}.', {
      customer: recipientName(ticket, to),
      signature,
    });
  }
  // For an app or chat ticket the hint shows only until the first outgoing message. The hint for
  // e-mail, above, returns before this check and so stays.
  if (messages.some(({ kind }) => kind === 'out')) return undefined;
  const customer = customerLabel(ticket);
  if (product) {
    return translate(
      '{customer} reads this in the {product} app, with your first name. Nothing is emailed.',
      { customer, product: reportProducts[product] },
    );
  }
  return translate(
    '{customer} sees this in the chat on your website, with your name. Files you attach can be downloaded there.',
    { customer },
  );
}
