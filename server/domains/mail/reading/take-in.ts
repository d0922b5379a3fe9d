/**
 * Takes an e-mail in, real or pretended: what it brings goes into the store, and all of it to the areas that take mail.
 * Each e-mail is taken once, however often it comes.
 */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { keepServerMail, linkServerMail, type ServerPlace, tidyUp } from '../housekeeping/server-mails.ts';
import {
  type KnownMessage,
  knownMessage,
  referredMessage,
  rememberEmail,
  reportedMessage,
} from '../public/emails.ts';
import type { IncomingMail, Receiver } from '../public/incoming-mail.ts';
import { dropFiles, type KeptFiles, keepFiles } from './mail-files.ts';
import { type Mail, mailAsItCame, readMail } from './read-mail.ts';

type Taking = {
  /** Where it lies on the mail server; nothing for a pretended one. */
  place?: ServerPlace;
  /** Only its first lines are read. */
  asItCame?: boolean;
  /** It was there before the mailbox was connected. */
  isHistoric?: boolean;
  /** Part of the write that takes it in. */
  alongside?: () => void;
};

/** `at`: when the mail server got it. Answers whether it was not here yet. */
export async function takeIn(
  mailbox: Receiver,
  source: Buffer,
  at: string,
  { place, asItCame = false, isHistoric = false, alongside }: Taking = {},
): Promise<boolean> {
  const read = await readAnyhow(source, mailbox.address, asItCame);
  // A report on something that was not sent from here would be seen by nobody.
  const isForNothing = read.report && !isHistoric && !reportedMessage(mailbox, read.report);
  const mail = isForNothing ? { ...read, report: undefined, isAutomatic: true } : read;
  const isSent = place?.folder === 'sent';
  if (isSent && isSettled(mailbox, mail, place, at, isHistoric)) return false;
  if (isTaken(mailbox.id, mail.mark)) return false;

  const isForTicket = !mail.report && (isSent || !isOwnCopy(mailbox, mail));
  const kept = isForTicket ? await keepFiles(mailbox.organizationId, mail) : undefined;
  try {
    write(() => {
      // Another connection may have brought it meanwhile.
      if (isTaken(mailbox.id, mail.mark)) throw new TakenMeanwhile();
      insert('takenMails', { mailboxId: mailbox.id, mark: mail.mark });
      const serverMailId = place && keepServerMail(mailbox.id, place, mail, at);
      if (kept || mail.report) {
        const about = { mailbox, at: at < now() ? at : now(), serverMailId, isSent, isHistoric };
        handOver({ ...mail, ...(kept ?? nothing), ...about });
      }
      if (serverMailId !== undefined) tidyUp(serverMailId, { isNew: !isSent && !isHistoric });
      alongside?.();
    });
    return true;
  } catch (error) {
    if (kept) dropFiles(kept);
    if (!(error instanceof TakenMeanwhile)) throw error;
    return false;
  }
}

const nothing: KeptFiles = { attachments: [], html: null };

/**
 * Most of what lies in the folder of sent e-mails is on its ticket already, or none of the team's business. Its head tells,
 * so that nothing large is fetched for that. `onlyOurs`: the others are looked at later.
 */
export async function isSettledByHead(
  mailbox: Receiver,
  head: Buffer,
  place: ServerPlace,
  at: string,
  onlyOurs: boolean,
): Promise<boolean> {
  const mail = await readMail(head, mailbox.address);
  return mail.messageId !== null && isSettled(mailbox, mail, place, at, onlyOurs);
}

/** What people write to others from the mailbox's own e-mail app is not the team's, unless it answers a ticket. */
function isSettled(
  mailbox: Receiver,
  mail: Mail,
  place: ServerPlace,
  at: string,
  onlyOurs: boolean,
): boolean {
  const known = knownMessage(mailbox.id, namesOf(mail));
  if (!known && (onlyOurs || referredMessage(mailbox.id, mail.references))) return false;
  write(() => {
    run(sql`insert into takenMails values (${mailbox.id}, ${mail.mark}) on conflict do nothing`);
    if (known) noteCopy(mailbox, mail, known, place, at);
  });
  return true;
}

/**
 * Part of a write: what was sent from here lies in the folder of sent e-mails too, perhaps under another name. So does
 * what somebody wrote elsewhere and copied to the mailbox, where it came in first.
 */
function noteCopy(
  mailbox: Receiver,
  mail: Mail,
  { id, kind, alias, fromEmail }: KnownMessage,
  place: ServerPlace,
  at: string,
): void {
  const { id: mailboxId, organizationId, address } = mailbox;
  if (mail.messageId) {
    rememberEmail({ organizationId, mailboxId, messageId: mail.messageId, ticketMessageId: id, alias: true });
  }
  if (kind === 'in' && (alias || fromEmail !== address)) return;
  linkServerMail(keepServerMail(mailboxId, place, mail, at), id);
  if (kind === 'out') return;
  handOver({ ...mail, ...nothing, mailbox, at, isSent: true, isHistoric: false, copyOf: id });
}

function handOver(mail: IncomingMail): void {
  for (const [, takeMail] of fromAreas('takeMail')) takeMail(mail);
  if (mail.report || mail.isSent || mail.isHistoric) return;
  const { mailbox, at } = mail;
  const isNewest = sql`id = ${mailbox.id} and coalesce(lastReceivedAt, '') < ${at}`;
  update('mailboxes', { lastReceivedAt: at }, isNewest);
}

class TakenMeanwhile extends Error {}

export async function readAnyhow(source: Buffer, address: string, asItCame: boolean): Promise<Mail> {
  if (asItCame) return mailAsItCame(source, address);
  try {
    return await readMail(source, address);
  } catch (error) {
    console.error(`An e-mail could not be read. It is kept as it came. ${error}`);
    return mailAsItCame(source, address);
  }
}

export function isTaken(mailboxId: string, mark: string): boolean {
  return get(sql`select 1 from takenMails where mailboxId = ${mailboxId} and mark = ${mark}`) !== undefined;
}

/** A reply of ours that came back, since somebody copied it to the mailbox. It is on its ticket already. */
const isOwnCopy = ({ id, address }: Receiver, mail: Mail): boolean =>
  mail.from.email === address && knownMessage(id, namesOf(mail)) !== undefined;

const namesOf = ({ messageId, formerIds }: Mail): string[] => [
  ...(messageId ? [messageId] : []),
  ...formerIds,
];
