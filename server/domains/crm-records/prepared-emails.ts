/** Invoices and quotes that the CRM has made ready. A person looks at the e-mail, and sends it from here. */
import type { Member } from '#server/core/accounts.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import { askCrm, fetchFromCrm, unlessRefused } from '#server/domains/crm/public/ask.ts';
import { linkOf, needLink } from '#server/domains/crm/public/link.ts';
import { addFile, fileInfo, noteFiled } from '#server/domains/files/public/records.ts';
import { visibleMailbox } from '#server/domains/mail/public/access.ts';
import { sendAtOnce } from '#server/domains/new-emails/public/send-at-once.ts';
import { addCategory, categoriesOf } from '#server/domains/settings/public/categories.ts';
import type { CrmOutboxEmail } from '#shared/records/crm.ts';
import type { NewEmailResult } from '#shared/records/emails.ts';
import type { Delivery } from '#shared/records/messages.ts';
import {
  type CrmEmailOutcome,
  type CrmPreparedEmail,
  crmPreparedEmailRule,
} from '#shared/rules/crm-exchange.ts';
import { sendCrmEmailRule } from '#shared/rules/emails.ts';
import { applyRule, id as idRule } from '#shared/rules/form.ts';

/**
 * One row for each prepared email opened here. `ticketId` and `messageId` are set together when it
 * is sent, and a `messageId` that is not null is what counts as sent throughout.
 */
type Row = {
  id: string;
  organizationId: string;
  /**
   * The CRM's whole answer as JSON, written by `openEmail` and read again on sending.
   */
  email: string;
  ticketId: string | null;
  messageId: string | null;
  /**
   * The outcome last passed to the CRM, or null if there is none for the present state.
   * `tellOutcome` compares with it so as not to repeat itself.
   */
  told: Told | null;
};
type Told = 'sent' | 'failed' | 'cancelled';

const can = 'ticket.work';

/** Opened here before. */
const openedEmail: Finder<Row> = (id, { organizationId }) => {
  const row = get<Row>(sql`select * from crmEmails where id = ${id} and organizationId = ${organizationId}`);
  if (!row) throw notFound('This email is not in Halvo CRM any more. Open it there again.');
  return row;
};
const sees = { email: openedEmail };

export const preparedEmailRoutes = [
  // The CRM says whether the person may have the e-mail.
  route('POST', '/crm/outbox/:email/open', { can, sees: { email: String } }, ({ member, email }) =>
    openEmail(member, email),
  ),
  route(
    'POST',
    '/crm/outbox/:email/send',
    { can, sees, body: sendCrmEmailRule },
    async ({ member, email: { id, email }, body }): Promise<NewEmailResult> => {
      const { organizationId } = member;
      // Category and buttons come from the stored copy, not from the request: the page was only
      // given the labels of the buttons.
      const { category, buttons } = JSON.parse(email) as CrmPreparedEmail;
      if (body.locked) {
        throw new Refusal(422, 'invalid', 'This email cannot be protected with a password.', ['locked']);
      }
      // The first callback checks again whether the email was sent and throws to stop a second
      // sending. The second ties the row to its new ticket and message, and clears `told` so that
      // the outcome of this sending is reported even if an earlier one was the same.
      const ticketId = await sendAtOnce(
        member,
        body,
        () => {
          // Another window may have been quicker.
          if (openedEmail(id, member, {}).messageId !== null) throw wasSent();
          return {
            categoryId: categoryNamed(organizationId, category),
            ...(buttons && { buttons }),
          };
        },
        (ticketId, messageId) => update('crmEmails', { ticketId, messageId, told: null }, sql`id = ${id}`),
      );
      // Read after sending, because the message may have failed by now. Only `failed` is passed
      // on; a delivery that is still null is not reported as a failure.
      const message = get<{ delivery: Delivery | null }>(
        sql`select delivery from crmEmails join ticketMessages on ticketMessages.id = messageId
            where crmEmails.id = ${id}`,
      );
      return { ticket: { id: ticketId }, ...(message?.delivery === 'failed' && { failed: true }) };
    },
  ),
  route('POST', '/crm/outbox/:email/cancel', { can, sees }, ({ email: { id, messageId } }) => {
    // Only an unsent email is reported as cancelled. For a sent one nothing is written, and the
    // answer `sent: true` tells the page so.
    if (messageId === null) write(() => tellOutcome(id, 'cancelled'));
    // The answer to whoever sent it may have been lost.
    return { sent: messageId !== null };
  }),
];

const wasSent = () => new Refusal(409, 'sent', 'This email was sent already.');

async function openEmail(member: Member, id: string): Promise<CrmOutboxEmail> {
  const { organizationId, userId: byUserId, membershipId } = member;
  const link = needLink(organizationId);
  // The route takes `:email` as any string, and it becomes part of the CRM's path below, so its
  // form is checked first.
  if (!applyRule(idRule, id).ok) throw notFound();
  const query = { byUserId };
  const email = await askCrm(link, 'GET', `emails/${id}`, {
    query,
    answer: crmPreparedEmailRule,
    insists: true,
  });
  const known = sql`id = ${id} and organizationId = ${organizationId}`;
  // Called twice: before the PDF is fetched, to spare that work, and again inside the write,
  // because the email can be sent during the awaits between.
  const needUnsent = () => {
    if (get(sql`select 1 from crmEmails where ${known} and messageId is not null`)) throw wasSent();
  };
  needUnsent();
  const content = await fetchFromCrm(link, `emails/${id}/file`, query);
  const { kind, to, subject, text, client, buttons, file, mailboxId, url } = email;
  const stored = await addFile([content], {
    organizationId,
    name: file.fileName,
    uploadedById: membershipId,
  });
  write(() => {
    // Another window may have sent it while the PDF came.
    needUnsent();
    // Opening again replaces the row, so the newest content counts and an earlier `told`, such as
    // `cancelled`, does not carry over.
    run(sql`delete from crmEmails where ${known}`);
    insert('crmEmails', { id, organizationId, email: JSON.stringify(email) });
    // It is there already.
    if (url) noteFiled(stored.id, url);
  });
  // A selection for the page. Of the buttons only the labels leave the server, and a mailbox that
  // this member cannot use becomes null.
  return {
    item: {
      id,
      kind,
      to,
      subject,
      text,
      mailboxId: usesMailbox(member, mailboxId) ? mailboxId : null,
      client: client && { id: client.id, name: client.name },
      fileName: file.fileName,
      ...(buttons && { buttons: buttons.map(({ label }) => ({ label })) }),
    },
    file: fileInfo(stored.id),
  };
}

/**
 * `visibleMailbox` throws for a mailbox the member may not see. Here that is no error, only a no,
 * so the email still opens.
 */
function usesMailbox(member: Member, mailboxId: string): boolean {
  try {
    visibleMailbox(mailboxId, member);
    return true;
  } catch {
    return false;
  }
}

/** Part of a write: the organization's category of this name, which may be a new one. */
function categoryNamed(organizationId: string, name: string): string {
  // Upper and lower case do not matter: "Invoices" from the CRM finds an existing "invoices" and
  // adds no second category.
  const known = categoriesOf(organizationId).find(
    (category) => category.name.toLowerCase() === name.toLowerCase(),
  );
  if (known) return known.id;
  emit({ organizationId }, { type: 'settings' });
  return addCategory(organizationId, { name, color: 'green' });
}

const outcomes = outgoingKind<{ emailId: string; outcome: CrmEmailOutcome }>('crm-email-outcome', {
  retryAfter: untilItArrives,
  // The link is looked up when the message goes out, not when it was queued.
  send: ({ organizationId, data: { emailId, outcome } }) =>
    unlessRefused(() =>
      askCrm(needLink(organizationId), 'PUT', `emails/${emailId}/outcome`, { body: outcome, insists: true }),
    ),
});

/** Part of a write. */
function tellOutcome(emailId: string, told: Told): void {
  // `is not` also works with null: a null `told` differs from each outcome, so the first one is
  // reported. A second `sent` finds no row and ends here, while `sent` after `failed` is reported.
  const row = get<Row>(sql`select * from crmEmails where id = ${emailId} and told is not ${told}`);
  const link = row && linkOf(row.organizationId);
  // Without a link `told` stays as it was, so the outcome is not marked as reported.
  if (!link) return;
  const { organizationId, ticketId } = row;
  const outcome: CrmEmailOutcome =
    told === 'cancelled'
      ? { ok: false, cancelled: true }
      : told === 'sent' && ticketId
        ? { ok: true, ticketId }
        : { ok: false, error: 'No mail server has taken it. It can be tried again in Halvo Varno.' };
  // Marked in the same write that queues the message, so the two succeed or fail together.
  update('crmEmails', { told }, sql`id = ${emailId}`);
  sendOut(outcomes, {
    organizationId,
    receiverId: link.id,
    data: { emailId, outcome },
    about: `email ${emailId}`,
  });
}

/** Part of a write that changed the ticket: its first e-mail may have left, or have failed to. */
export function tellOfPreparedEmail(ticketId: string): void {
  // The join goes through the email's own `messageId`, so later messages on the same ticket do not
  // count.
  const row = get<{ id: string; delivery: Delivery | null }>(
    sql`select crmEmails.id, delivery from crmEmails join ticketMessages on ticketMessages.id = messageId
        where crmEmails.ticketId = ${ticketId}`,
  );
  // A null delivery means there is no outcome yet. Any value other than `failed` is reported as
  // sent.
  if (row?.delivery) tellOutcome(row.id, row.delivery === 'failed' ? 'failed' : 'sent');
}
