/**
 * Takes an e-mail in, real or pretended: what it brings goes into the store, and all of it to the areas that take mail.
 * Each e-mail is taken once, however often it comes.
 */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { isRemembered } from '../public/emails.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { dropFiles, type KeptFiles, keepFiles } from './mail-files.ts';
import { type Mail, mailAsItCame, readMail } from './read-mail.ts';

/** `at`: when the mail server got it. With `asItCame`, only its first lines are read. */
export async function takeIn(mailbox: Receiver, source: Buffer, at: string, asItCame = false): Promise<void> {
  const mail = await readAnyhow(source, mailbox.address, asItCame);
  if (isTaken(mailbox.id, mail.mark)) return;
  const isOwn = !mail.report && isOwnCopy(mailbox, mail);
  const kept = isOwn || mail.report ? nothing : await keepFiles(mailbox.organizationId, mail);
  try {
    write(() => {
      // Another connection may have brought it meanwhile.
      if (isTaken(mailbox.id, mail.mark)) throw new TakenMeanwhile();
      insert('takenMails', { mailboxId: mailbox.id, mark: mail.mark });
      if (!isOwn) handOver(mailbox, mail, kept, at < now() ? at : now());
    });
  } catch (error) {
    dropFiles(kept);
    if (!(error instanceof TakenMeanwhile)) throw error;
  }
}

const nothing: KeptFiles = { attachments: [], html: null };

function handOver(mailbox: Receiver, mail: Mail, kept: KeptFiles, at: string): void {
  for (const [, takeMail] of fromAreas('takeMail')) takeMail({ ...mail, ...kept, mailbox, at });
  if (mail.report) return;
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
const isOwnCopy = ({ id, address }: Receiver, { from, messageId }: Mail) =>
  from.email === address && messageId !== null && isRemembered(id, messageId);
