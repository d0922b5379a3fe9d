/** Where the next e-mail of a ticket goes: to whoever wrote the latest one, with copies to the others on it. */
import { all, sql } from '#server/core/database.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';

/**
 * `to` and `cc` hold JSON lists as text, which `recipients` parses.
 */
type Email = {
  kind: 'in' | 'out';
  fromName: string | null;
  fromEmail: string | null;
  replyTo: string | null;
  to: string;
  cc: string;
};

type ReplyAddresses = Pick<Ticket, 'replyTo' | 'replyAll' | 'replyPeople'>;

export function replyAddresses(
  ticketId: string,
  organizationId: string,
  customer: Ticket['customer'],
): ReplyAddresses {
  // Automatic mails are left out, so a holiday answer cannot change who is written to. `rowKey`
  // settles the order of those with the same time.
  const emails = all<Email>(
    sql`select kind, fromName, fromEmail, replyTo, "to", cc from ticketMessages
        where ticketId = ${ticketId} and via = 'email' and not autoReply and not automaticAnswer order by at desc, rowKey desc`,
  );
  // What somebody only asked for, or was refused, may be a customer's.
  const ownAddresses = all<{ address: string }>(
    sql`select address from mailboxes where organizationId = ${organizationId} and status <> 'pending_approval'`,
  ).map(({ address }) => address);
  return addressesFrom(emails, ownAddresses, customer);
}

/** `emails`: the latest first. */
function addressesFrom(
  emails: readonly Email[],
  ownAddresses: readonly string[],
  customer: Ticket['customer'],
): ReplyAddresses {
  // Drops empty entries, repeats, our own mailboxes and no-reply addresses, all in lower case. The
  // order stays, so callers put the address they prefer first.
  const people = (addresses: readonly (string | null | undefined)[]) =>
    [...new Set(addresses.flatMap((address) => address?.toLowerCase() ?? []))].filter(
      (address) => !ownAddresses.includes(address) && !isNoReplyAddress(address),
    );
  const recipients = ({ to, cc }: Email) => [
    ...(JSON.parse(to) as string[]),
    ...(JSON.parse(cc) as string[]),
  ];

  // The latest from outside wins even when we have written since. Only where nobody wrote in does
  // our own latest e-mail count.
  const latest = emails.find(({ kind }) => kind === 'in') ?? emails[0];
  const sender = latest?.kind === 'in' ? (latest.replyTo ?? latest.fromEmail) : customer?.email;
  // The first that survives the filter: where the sender is a no-reply address, the customer takes
  // its place, and with neither `email` is undefined.
  const [email] = people([sender, customer?.email]);
  const nameOf = (address: string) => {
    const written = emails.find(
      ({ fromEmail, fromName }) => fromName && fromEmail?.toLowerCase() === address,
    );
    // A name written on an e-mail goes before the one on the customer's record, which is used only
    // if the address is the customer's.
    return written?.fromName ?? (customer?.email?.toLowerCase() === address ? customer.name : null);
  };
  return {
    replyTo: email === undefined ? null : { email, name: nameOf(email) },
    replyAll: people(latest ? recipients(latest) : []).filter((address) => address !== email),
    replyPeople: people([
      email,
      customer?.email,
      ...emails.flatMap((mail) => [mail.fromEmail, ...recipients(mail)]),
    ]),
  };
}
