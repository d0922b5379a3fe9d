/**
 * Takes replies to the mail server, and records what became of them. What a mail server does not take now goes again by
 * itself for some minutes, also when ours stops in between; all else is tried once. When the server stops while a mail
 * server takes it, nobody knows whether it arrived: it is not sent again by itself, but a person can try again.
 */
import { all, get, sql, update, whenWritten, write } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { note } from '#server/core/no-room.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { messageIdOf, referencesOf } from '#server/domains/mail/public/emails.ts';
import { canLinkToFiles, linkToFiles } from '#server/domains/mail/public/file-links.ts';
import { startLock } from '#server/domains/mail/public/locked-emails.ts';
import { newMessageId, sendEmail } from '#server/domains/mail/public/send-email.ts';
import type { TicketMessage } from '#shared/records/messages.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { bytesThatFit } from '#shared/vocabulary/files.ts';
import { linesToHtml } from '#shared/vocabulary/signatures.ts';
import { type Outcome, recordDelivery } from './deliveries.ts';
import { whyNotToGo } from './may-go.ts';
import { lockedBody, replyBody } from './reply-email.ts';

/** For when the server starts: what was on its way when it stopped. Where its turn had not come, it has now. */
export function goOnDelivering(): void {
  const messages = all<{ id: string; handedOver: number }>(
    sql`select ticketMessages.id, handedOver from ticketMessages join ticketHolds on messageId = ticketMessages.id
        where delivery is null and not exists
          (select 1 from jobs where job = ${deliverAgain.name} and data ->> 'messageId' = ticketMessages.id)
        order by ticketHolds.at`,
  );
  const [interrupted, waiting] = [1, 0].map((state) =>
    messages.filter(({ handedOver }) => handedOver === state),
  );
  void note(() => {
    for (const { id } of interrupted ?? []) settle(id, { delivery: 'failed', deliveryError: 'interrupted' });
  });
  for (const { id } of waiting ?? []) void deliver(id).catch(console.error);
}

const deliverAgain = dueJob('deliver-again', ({ messageId, tries }: { messageId: string; tries: number }) => {
  whenWritten(() => void deliver(messageId, tries).catch(console.error));
});

/** After each try that a mail server put off. */
const WAITS_MS = [15_000, 30_000, MINUTE_MS, 2 * MINUTE_MS, 4 * MINUTE_MS];

/** Part of a write. It may have bounced before the server had finished telling that it took it. */
function settle(messageId: string, outcome: Outcome & { isForLater?: boolean }, tries = 0): void {
  const isOpen = get(sql`select 1 from ticketMessages where id = ${messageId} and delivery is null`);
  if (!isOpen) return;
  const wait = outcome.isForLater ? WAITS_MS[tries] : undefined;
  if (wait === undefined) recordDelivery(messageId, outcome);
  else {
    update('ticketHolds', { handedOver: false }, sql`messageId = ${messageId}`);
    scheduleIn(deliverAgain, wait, { messageId, tries: tries + 1 });
  }
}

const underway = new Set<Promise<void>>();

/** For when the server stops: resolves once nothing is on its way any more. */
export async function allDelivered(): Promise<void> {
  await Promise.all(underway);
}

/**
 * Takes a message that was let go to the mail server. Resolves once the ticket tells what became of it, or the mail server
 * wants it another time. `tries`: how often it has said so.
 */
export async function deliver(messageId: string, tries = 0): Promise<void> {
  const delivery = attempt(messageId)
    .catch((error: unknown): Outcome => {
      console.error(error);
      return { delivery: 'failed', deliveryError: 'unknown' };
    })
    .then((outcome) => note(() => settle(messageId, outcome, tries)));
  underway.add(delivery);
  await delivery.finally(() => underway.delete(delivery));
}

type Departing = {
  ticketId: string;
  subject: string;
  text: string;
  html: string | null;
  to: string;
  cc: string;
  bcc: string;
  fileIds: string;
  signature: string | null;
  signatureHtml: string | null;
  authorId: string | null;
  /** Null where nobody wrote it. */
  authorName: string | null;
  autoReply: number;
  mailboxId: string;
  mailboxName: string;
  address: string;
  maxEmailBytes: number | null;
};

async function attempt(messageId: string): Promise<Outcome> {
  const email = get<Departing>(
    sql`select ticketHolds.ticketId, ticketHolds.authorId, fileIds, ticketHolds.signature, signatureHtml, ticketMessages.subject, ticketMessages.text, html,
          ticketMessages."to", ticketMessages.cc, ticketMessages.bcc, autoReply, displayName as authorName, mailboxId,
          mailboxes.name as mailboxName, address, maxEmailBytes
        from ticketHolds join ticketMessages on ticketMessages.id = messageId
          join tickets on tickets.id = ticketHolds.ticketId join mailboxes on mailboxes.id = mailboxId
          left join members on members.id = ticketHolds.authorId left join users on users.id = userId
        where messageId = ${messageId}`,
  );
  if (!email) throw new Error('This message was not let go.');
  const { ticketId, mailboxId, subject, text, html, address, maxEmailBytes } = email;
  const fileIds = JSON.parse(email.fileIds) as string[];
  const infos = fileInfos(fileIds);
  const files = fileIds.flatMap((id) => infos.get(id) ?? []).filter(({ arriving }) => !arriving);
  const isAutomatic = email.autoReply === 1;
  const obstacle =
    whyNotToGo({ ...email, isAutomatic }) ?? (files.length < fileIds.length ? 'files_missing' : undefined);
  if (obstacle) return { delivery: 'failed', deliveryError: obstacle };

  const size = files.reduce((sum, file) => sum + file.size, 0);
  const isTooLarge = size > bytesThatFit(maxEmailBytes);
  if (isTooLarge && !canLinkToFiles(mailboxId)) return { delivery: 'failed', deliveryError: 'too_big' };
  const signature = {
    text: email.signature ?? '',
    html: email.signatureHtml ?? linesToHtml(email.signature ?? ''),
  };
  const lock = write(() => startLock(messageId));
  const writer = (isAutomatic ? null : email.authorName) ?? email.mailboxName;
  const [to, cc, bcc] = [email.to, email.cc, email.bcc].map((list) => JSON.parse(list) as string[]);
  const ownId = messageIdOf(messageId) ?? newMessageId(address);
  const noteTurn = () =>
    note(() => update('ticketHolds', { handedOver: true }, sql`messageId = ${messageId}`));
  const mailWith = (fileLink: TicketMessage['fileLink']) => ({
    messageId: ownId,
    references: referencesOf(ticketId).filter((id) => id !== ownId),
    from: { name: writer, address },
    to: to ?? [],
    cc: cc ?? [],
    bcc,
    subject,
    ...(lock ? lockedBody(writer, lock, signature) : replyBody({ text, html, signature, fileLink })),
    files: fileLink ? [] : files,
    isAutomatic,
  });
  const sendLink = () => sendEmail(mailboxId, mailWith(write(() => linkToFiles(messageId))), noteTurn);
  if (isTooLarge) return sendLink();
  const outcome = await sendEmail(mailboxId, mailWith(null), noteTurn);
  // Not every server tells beforehand how much it takes.
  const isTooBig = outcome.delivery === 'failed' && outcome.deliveryError === 'too_big';
  return isTooBig && files.length > 0 && canLinkToFiles(mailboxId) ? sendLink() : outcome;
}
