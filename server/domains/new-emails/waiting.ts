/**
 * E-mails that begin a conversation. Until they go they have no ticket: they wait here, for as long as Undo is offered or
 * for the time that their writer chose. Whoever sends, stops or moves one races with that time, and the first one has it.
 */

import { createHash, randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { dueJob, schedule, scheduleIn } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import { chosenClient } from '#server/domains/crm/public/clients.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import { carryFiles, releaseFiles } from '#server/domains/files/public/carriers.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { hiddenMailboxes, visibleMailbox } from '#server/domains/mail/public/access.ts';
import { canLinkToFiles } from '#server/domains/mail/public/file-links.ts';
import { hashPassword, isPassword } from '#server/domains/mail/public/locked-emails.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { customerNameOf } from '#server/domains/tickets/public/customers.ts';
import { deliver, type FirstEmail, openWithEmail } from '#server/domains/tickets/public/first-email.ts';
import { sendingTime } from '#server/domains/tickets/public/sending-time.ts';
import type { NewEmailResult } from '#shared/records/emails.ts';
import { emailAttemptQuery, type NewEmail, newEmailRule } from '#shared/rules/emails.ts';
import { moveHoldRule } from '#shared/rules/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { MAX_EMAIL_FILES_BYTES } from '#shared/vocabulary/files.ts';
import { saveDraft, takeDraft } from './drafts.ts';

/** What its writer wrote. The password is kept apart, and only hashed. */
type EmailContent = Pick<NewEmail, 'to' | 'cc' | 'bcc' | 'subject' | 'text' | 'fileIds' | 'priority'> & {
  lockedDays: number | null;
};

export type NewEmailRow = {
  id: string;
  organizationId: string;
  mailboxId: string;
  authorId: string;
  clientKey: string;
  state: 'waiting' | 'sent' | 'stopped';
  scheduled: number;
  sendAt: string;
  at: string;
  content: string;
  password: string | null;
  customerName: string | null;
  /** As JSON. */
  client: string | null;
  ticketId: string | null;
};

/** For a while, whoever lost the answer to Undo may ask again. */
const STOPPED_MS = 7 * DAY_MS;

const can = 'ticket.work';

/** One's own, for who is about to end or move it. */
const ownEmail: Finder<NewEmailRow> = (id, { membershipId }) => {
  const email = get<NewEmailRow>(
    sql`select * from newEmails where id = ${id} and authorId = ${membershipId}`,
  );
  if (!email) throw notFound('This email is not here any more.');
  return email;
};

const waitingEmail: Finder<NewEmailRow> = (id, member, path) => {
  const email = ownEmail(id, member, path);
  if (email.state === 'waiting') return email;
  throw new Refusal(409, 'gone', 'This email was already sent, or you took it back.');
};

export const waitingRoutes = [
  route('POST', '/emails', { can, body: newEmailRule }, async ({ member, body }) => {
    const { locked } = body;
    const sent = sentBefore(member, body);
    if (sent) return needSame(sent, body);
    const password = locked && (await hashPassword(locked.password));
    return write(() => keepBack(member, body, password));
  }),
  // For whoever never got the answer: until then the e-mail looks unsent.
  route('GET', '/emails/attempt', { can, query: emailAttemptQuery }, ({ member, query }): NewEmailResult => {
    const email = emailOfKey(member.membershipId, query.clientKey);
    if (email?.state === 'waiting') return heldAs(email);
    return email?.ticketId ? { ticket: { id: email.ticketId } } : {};
  }),
  route('POST', '/emails/holds/:hold/undo', { can, sees: { hold: ownEmail } }, ({ hold }) => {
    write(() => stop(hold));
  }),
  route('POST', '/emails/holds/:hold/cancel', { can, sees: { hold: ownEmail } }, ({ member, hold }) => {
    write(() => stop(hold) && keepAsDraft(member, hold));
  }),
  route(
    'PATCH',
    '/emails/holds/:hold',
    { can, sees: { hold: waitingEmail }, body: moveHoldRule },
    ({ hold: { id, scheduled, authorId }, body }) => {
      if (!scheduled) {
        throw new Refusal(409, 'not_scheduled', 'This email is about to be sent. Undo it to choose a time.');
      }
      const sendAt = sendingTime(body.sendAt);
      write(() => {
        update('newEmails', { sendAt }, sql`id = ${id}`);
        schedule(isDue, sendAt, { id, sendAt });
        tellWriter(authorId);
      });
    },
  ),
  // It answers once the mail server has.
  route(
    'POST',
    '/emails/holds/:hold/send',
    { can, sees: { hold: waitingEmail } },
    async ({ member, hold }) => {
      visibleMailbox(hold.mailboxId, member);
      const { ticketId, messageId } = write(() => letGo(hold));
      await deliver(messageId);
      return { ticket: { id: ticketId } } satisfies NewEmailResult;
    },
  ),
];

const isDue = dueJob('send-new-email', ({ id, sendAt }: { id: string; sendAt: string }) => {
  // It may have been sent, undone or moved.
  const email = get<NewEmailRow>(
    sql`select * from newEmails where id = ${id} and state = 'waiting' and sendAt = ${sendAt}`,
  );
  if (!email) return;
  const { messageId } = letGo(email);
  whenWritten(() => void deliver(messageId).catch(console.error));
});

/** One's own, by the key under which it came. */
export const emailOfKey = (authorId: string, clientKey: string): NewEmailRow | undefined =>
  get<NewEmailRow>(sql`select * from newEmails where authorId = ${authorId} and clientKey = ${clientKey}`);

const sentBefore = ({ membershipId }: Member, { clientKey }: NewEmail) =>
  get<NewEmailRow>(
    sql`select * from newEmails
        where authorId = ${membershipId} and clientKey = ${clientKey} and state = 'sent'`,
  );

/** What an e-mail has that nobody wrote. */
export type EmailExtras = Pick<FirstEmail, 'categoryId' | 'buttons'>;

/**
 * Sends an e-mail without waiting for Undo, and answers once the mail server has. The same key is one e-mail. `sent`: part of the
 * write in which it gets its ticket.
 */
export async function sendAtOnce(
  member: Member,
  email: NewEmail,
  extras: () => EmailExtras,
  sent: (ticketId: string, messageId: string) => void,
): Promise<string> {
  const earlier = sentBefore(member, email);
  if (earlier) {
    const { ticket } = await needSame(earlier, email);
    if (!ticket) throw notFound('This email was sent, and its ticket is not here any more.');
    return ticket.id;
  }
  const { ticketId, messageId } = write(() => {
    const { held } = keepBack(member, email, null);
    const waiting = ownEmail(held?.holdId ?? '', member, {});
    const gone = letGo(waiting, extras());
    sent(gone.ticketId, gone.messageId);
    return gone;
  });
  await deliver(messageId);
  return ticketId;
}

/** Part of a write. What comes again under the same key takes the place of what still waits. */
export function keepBack(member: Member, email: NewEmail, password: string | null): NewEmailResult {
  const { organizationId, membershipId: authorId } = member;
  const { mailboxId, clientKey, fileIds, sendAt: chosen, draft, to, crmClientId } = email;
  const earlier = emailOfKey(authorId, clientKey);
  if (earlier && earlier.state !== 'waiting') {
    throw new Refusal(409, 'gone', 'This email was sent or taken back meanwhile. Look in Sent first.');
  }
  needSendable(member, email);
  if (draft && !earlier) takeDraft(member, draft);
  const id = earlier?.id ?? randomUUID();
  const wait = settingsOf(organizationId).replyHoldSeconds * 1000;
  const sendAt = chosen === undefined ? fromNow(wait) : sendingTime(chosen);
  const written = {
    mailboxId,
    scheduled: chosen !== undefined,
    sendAt,
    at: now(),
    content: JSON.stringify(contentOf(email)),
    password,
    customerName: customerNameOf(member, to[0] ?? ''),
    client: crmClientId && JSON.stringify(chosenClient(organizationId, crmClientId)),
  };
  if (earlier) update('newEmails', written, sql`id = ${id}`);
  else insert('newEmails', { id, organizationId, authorId, clientKey, ...written });
  releaseFiles(id);
  carryFiles(fileIds, { area: 'new-emails', placeId: mailboxId, id });
  if (written.scheduled) schedule(isDue, sendAt, { id, sendAt });
  else scheduleIn(isDue, wait, { id, sendAt });
  if (written.scheduled || earlier?.scheduled) tellWriter(authorId);
  return heldAs(ownEmail(id, member, {}));
}

function heldAs(email: NewEmailRow): NewEmailResult {
  const { id: holdId, sendAt, scheduled } = email;
  return { held: { holdId, sendAt, to: readContent(email).to, isScheduled: scheduled === 1 } };
}

function needSendable(member: Member, { mailboxId, fileIds, locked }: NewEmail): void {
  visibleMailbox(mailboxId, member);
  needFiles(member, fileIds);
  const size = [...fileInfos(fileIds).values()].reduce((sum, file) => sum + file.size, 0);
  if (size > MAX_EMAIL_FILES_BYTES) {
    throw refused('Files on one email can be up to 200 MB together. Remove some to send.', 'fileIds');
  }
  if (!locked) return;
  if (fileIds.length > 0) throw refused('Files cannot be attached to a protected email.', 'fileIds');
  if (!canLinkToFiles(mailboxId)) {
    throw refused(
      'Customers cannot reach this server, so they could not open a protected email. Send it without a password.',
      'locked',
    );
  }
}

const refused = (message: string, field: string) => new Refusal(422, 'invalid', message, [field]);

const contentOf = (email: NewEmail): EmailContent => {
  const { to, cc, bcc, subject, text, fileIds, priority, locked } = email;
  return { to, cc, bcc, subject, text, fileIds, priority, lockedDays: locked?.days ?? null };
};

export const readContent = ({ content }: NewEmailRow): EmailContent => JSON.parse(content) as EmailContent;

const clientOf = ({ client }: NewEmailRow): ReturnType<typeof chosenClient> | null =>
  JSON.parse(client ?? 'null');

const markOf = (content: string) => createHash('sha256').update(content).digest('base64url');

/** The answer to the first attempt was lost. Whoever has changed the e-mail since has to know that the old one left. */
async function needSame(sent: NewEmailRow, email: NewEmail): Promise<NewEmailResult> {
  const { locked, mailboxId } = email;
  const isSame =
    sent.mailboxId === mailboxId &&
    sent.content === markOf(JSON.stringify(contentOf(email))) &&
    (sent.password === null || (locked && (await isPassword(locked.password, sent.password))));
  if (!isSame) {
    throw new Refusal(
      409,
      'sent',
      'This email was sent already, as it was before you changed it. Look in Sent first.',
    );
  }
  return sent.ticketId ? { ticket: { id: sent.ticketId } } : {};
}

/** Part of a write: the e-mail gets its ticket. After it, `deliver` has to take the message to the mail server. */
function letGo(email: NewEmailRow, extras: EmailExtras = {}): { ticketId: string; messageId: string } {
  const { id, authorId, scheduled } = email;
  releaseFiles(id);
  const client = clientOf(email);
  const sent = openWithEmail({ ...email, ...readContent(email), client, ...extras });
  update(
    'newEmails',
    { state: 'sent', ticketId: sent.ticketId, content: markOf(email.content) },
    sql`id = ${id}`,
  );
  if (scheduled) tellWriter(authorId);
  return sent;
}

/** Part of a write. Answers whether it still waited; whoever stopped it already gets the same answer again. */
export function stop({ id, state, scheduled, authorId }: NewEmailRow): boolean {
  if (state === 'sent') throw new Refusal(409, 'gone', 'This email was already sent.');
  if (state === 'stopped') return false;
  run(sql`delete from newEmails where state = 'stopped' and at < ${fromNow(-STOPPED_MS)}`);
  update('newEmails', { state: 'stopped', at: now(), password: null }, sql`id = ${id}`);
  releaseFiles(id);
  if (scheduled) tellWriter(authorId);
  return true;
}

/** Without its files and its password. */
export function keepAsDraft(member: Member, email: NewEmailRow): void {
  const { fileIds: _, lockedDays, ...written } = readContent(email);
  const locked = lockedDays === 7 || lockedDays === 30 ? { days: lockedDays } : null;
  const client = clientOf(email);
  const known = client?.name ? { ...client, name: client.name } : null;
  // Drafts are for all who see their mailbox. Without one it stays with its writer.
  const mailboxId = hiddenMailboxes(member).includes(email.mailboxId) ? null : email.mailboxId;
  saveDraft(member, randomUUID(), mailboxId, { ...written, client: known, locked });
}

const tellWriter = (authorId: string) => emit({ membershipIds: [authorId] }, { type: 'scheduled_email' });
