/**
 * New e-mails that Sibbo proposes. They wait for Undo like those that people write themselves. One with an invoice reminds its client
 * to pay, so it goes to nobody but them.
 */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { anyOf, get, sql } from '#server/core/database.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { Unreachable } from '#server/core/outside.ts';
import { Refusal } from '#server/core/refusal.ts';
import { unlessRefused } from '#server/domains/crm/public/ask.ts';
import { clientFacts } from '#server/domains/crm/public/client-facts.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { invoiceFile, invoiceWithId, noteReminder } from '#server/domains/crm/public/money.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { hiddenMailboxes, visibleMailbox } from '#server/domains/mail/public/access.ts';
import { visibleTicket, visibleTickets } from '#server/domains/tickets/public/access.ts';
import { emailStanding } from '#server/domains/tickets/public/email-standing.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { emailOfKey, keepAsDraft, keepBack, stop } from './waiting.ts';

/**
 * What was proposed: a recipient, who is a CRM client or a ticket's customer, the words, and
 * perhaps a mailbox and an invoice.
 */
type Payload = ActionPayload<'email.new'>;

/** What the CRM knows of it. */
type FromCrm = {
  /**
   * The addresses are in lower case, so that `sidesOf` can look for a ticket's address among them.
   */
  client: { id: string; name: string; emails: readonly string[] } | null;
  /**
   * `owingMinor` is what was owed when the CRM was asked. `fetch` compares it with what is owed
   * later.
   */
  invoice: { id: string; number: string; fileName: string; owingMinor: number } | null;
};

/**
 * One set of facts runs through the steps: `find` asks the CRM, `propose` hands the answer on as
 * `seen`, and `fetch` and `carryOut` work from that. `carryOut` stores the e-mail with the
 * action's id as its client key, which is how `undo` and `standing` find it again.
 */
export const writingEmail = sibboAction('email.new', {
  can: 'ticket.work',
  // Facts from an earlier round are used as they are, without another call to the CRM.
  find: async (member, payload, earlier: FromCrm | undefined) => earlier ?? (await askCrmOf(member, payload)),
  propose: (member, payload, { found }) => {
    const { to, toName, from } = sidesOf(member, payload, found);
    const { subject, body } = payload;
    const invoice = found.invoice && { number: found.invoice.number };
    return { card: { toName, to, from: from.address, subject, body, invoice }, seen: found };
  },
  fetch: async (member, { seen: { invoice } }) => {
    if (!invoice) return undefined;
    // Asked afresh, because `seen` may be old by now. If 12000 was owing then and 7000 is owing
    // now, the step ends in a refusal.
    const { owingMinor } = await invoiceWithId(member, invoice.id);
    // Nobody is reminded of what they have paid since.
    if (owingMinor !== invoice.owingMinor) throw new Refusal(409, 'changed', 'Some of it was paid since.');
    const content = await invoiceFile(member, invoice.id);
    const { organizationId, membershipId: uploadedById } = member;
    const { id } = await addFile([content], { organizationId, name: invoice.fileName, uploadedById });
    return { fileId: id };
  },
  carryOut: (member, { id, payload, card, seen }, file) => {
    // Worked out again and held against the card. A ticket's address and the mailbox are looked up
    // anew and may differ by now, while a CRM client's address comes from `seen` and stays the
    // same.
    const { to, from } = sidesOf(member, payload, seen);
    if (to !== card.to || from.address !== card.from) {
      throw new Refusal(409, 'changed', 'It would go to another address now.');
    }
    const { held } = keepBack(
      member,
      {
        mailboxId: from.id,
        to: [to],
        cc: [],
        bcc: [],
        subject: payload.subject,
        text: payload.body,
        fileIds: file ? [file.fileId] : [],
        priority: 'normal',
        crmClientId: seen.client?.id ?? null,
        locked: null,
        clientKey: id,
      },
      null,
    );
    // Without a hold there would be no `sendAt` to say how long Undo works.
    if (!held) throw new Error('A new e-mail always waits.');
    // The reminder gets the same key as the e-mail, so that it can look up later whether that has
    // gone.
    if (seen.invoice) tellOfReminder(member, seen.invoice.id, id);
    return {
      result: { sendsAt: held.sendAt, email: 'waiting' },
      undo: { until: held.sendAt, before: null },
    };
  },
  undo: (member, { id }) => {
    const email = emailOfKey(member.membershipId, id);
    // An e-mail that cannot be found is refused just like one that has left.
    if (email?.state !== 'waiting') throw new Refusal(409, 'too_late', 'It’s too late to undo that.');
    stop(email);
    keepAsDraft(member, email);
    return { email: 'taken_back', keptAsDraft: true };
  },
  standing: ({ id, membershipId }) => {
    const email = emailOfKey(membershipId, id);
    if (email?.state === 'waiting') return { email: 'waiting' };
    // Whatever is neither waiting nor sent counts as taken back, also when no e-mail is found for
    // the key.
    if (email?.state !== 'sent') return { email: 'taken_back' };
    // Its ticket may have been deleted for good.
    return { email: emailStanding(sql`ticketId = ${email.ticketId} and clientKey = ${id}`) ?? 'sent' };
  },
});

async function askCrmOf(member: Member, { to, invoiceId }: Payload): Promise<FromCrm> {
  const invoice = invoiceId === null ? null : await invoiceWithId(member, invoiceId);
  // With a ticket as recipient, only the invoice can name the client. If there is no invoice
  // either, the CRM isn't asked at all.
  const clientId = to.kind === 'crm_client' ? to.clientId : invoice?.client.id;
  if (clientId === undefined) return { client: null, invoice: null };
  // The id in the payload may have capitals: `AB12` still matches an invoice whose client is
  // `ab12`.
  if (invoice && invoice.client.id !== clientId.toLowerCase()) throw foreignInvoice();
  const { id, name, emails } = await clientFacts(member, clientId);
  return {
    client: { id, name, emails: emails.map((email) => email.toLowerCase()) },
    invoice: invoice && {
      id: invoice.id,
      number: invoice.number,
      fileName: invoice.file.fileName,
      owingMinor: invoice.owingMinor,
    },
  };
}

const foreignInvoice = () => new Refusal(422, 'crm_refused', 'This invoice is another client’s.');

type Sides = { to: string; toName: string | null; from: { id: string; address: string } };

/** Who writes to whom. */
function sidesOf(member: Member, { to, mailboxId }: Payload, { client, invoice }: FromCrm): Sides {
  if (to.kind === 'crm_client') {
    // Of several addresses, the first that the CRM gave is the one written to.
    const [email] = client?.emails ?? [];
    if (!client || !email) throw new Refusal(422, 'crm_refused', 'This client has no email address.');
    const from = visibleMailbox(mailboxId ?? usualMailbox(member, client.id), member);
    return { to: email, toName: client.name, from };
  }
  // The result isn't used. The call has to come before the query, which doesn't ask whether this
  // member may see the ticket.
  visibleTicket(to.ticketId, member);
  const ticket = get<{ mailboxId: string | null; name: string | null; email: string | null }>(
    sql`select mailboxId, customerName as name, customerEmail as email from tickets where id = ${to.ticketId}`,
  );
  if (!ticket?.email) throw new Refusal(422, 'invalid', 'This ticket has no address to write to.');
  const email = ticket.email.toLowerCase();
  // Anybody can write in a client's name.
  if (invoice && !client?.emails.includes(email)) throw foreignInvoice();
  // A mailbox named in the payload comes before the ticket's own, and either has to pass
  // `visibleMailbox`.
  const from = visibleMailbox(mailboxId ?? ticket.mailboxId ?? '', member);
  return { to: email, toName: ticket.name, from };
}

/** The one in which the client's latest ticket is, or else the first. */
function usualMailbox(member: Member, clientId: string): string {
  // Worked out for each mailbox on its own, from the tickets that this member can see. It is null
  // where the client has none.
  const latest = sql`(select max(lastMessageAt) from tickets
      where mailboxId = mailboxes.id and clientId = ${clientId} and ${visibleTickets(member)})`;
  // If the client last wrote to Sales at nine and to Service at ten, Service is found. Mailboxes
  // without a ticket of theirs come last, and by name among themselves.
  const found = get<{ id: string }>(
    sql`select id from mailboxes
        where organizationId = ${member.organizationId} and removedAt is null and status <> 'pending_approval'
          and id not in ${anyOf(hiddenMailboxes(member))}
        order by ${latest} desc nulls last, name limit 1`,
  );
  return found?.id ?? '';
}

type Reminder = { userId: string; membershipId: string; invoiceId: string; emailKey: string };

/** The CRM counts how often a client was reminded. It hears of it once the e-mail has gone. */
const reminders = outgoingKind<Reminder>('crm-reminder', {
  retryAfter: untilItArrives,
  // There are three ways out. While the e-mail waits, the error makes this run again later; if it
  // was stopped or is not found, the CRM hears nothing; once it is sent, the reminder is noted.
  send: async ({ organizationId, at, data: { userId, membershipId, invoiceId, emailKey } }) => {
    const email = emailOfKey(membershipId, emailKey);
    if (email?.state === 'waiting') throw new Unreachable('The reminder has not gone yet.');
    if (email?.state !== 'sent') return undefined;
    // The key is made from `emailKey` alone, so a repeated attempt for the same e-mail carries the
    // same one.
    return unlessRefused(async () => {
      await noteReminder({ organizationId, userId }, invoiceId, at, `reminder-${emailKey}`);
    });
  },
});

/** Part of a write. */
function tellOfReminder(member: Member, invoiceId: string, emailKey: string): void {
  const { organizationId, userId, membershipId } = member;
  const link = linkOf(organizationId);
  const data = { userId, membershipId, invoiceId, emailKey };
  // An organization without a link has nobody to tell, so nothing is queued.
  if (link) sendOut(reminders, { organizationId, receiverId: link.id, data });
}
