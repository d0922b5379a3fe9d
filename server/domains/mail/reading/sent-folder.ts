/**
 * The folder of sent e-mails, in which people also find what they wrote in the mailbox's own e-mail app. The client has the
 * inbox open before and after.
 */
import type { ImapFlow } from 'imapflow';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, write } from '#server/core/database.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { arrivalOf, findNewMails, takeWaitingMails } from './imap-folders.ts';
import { numberingOf, openFolder, pathOf } from './places.ts';
import { isSettledByHead } from './take-in.ts';

export function sentFolder(client: ImapFlow, mailbox: Receiver) {
  const waiting = sql`mailboxId = ${mailbox.id} and folder = 'sent'`;
  let path: string | undefined;
  let readTo: string | undefined;
  let isClosed = false;

  async function lookInto(work: () => Promise<void>): Promise<void> {
    if (path === undefined || isClosed) return;
    try {
      await client.mailboxOpen(path, { readOnly: true });
    } catch (error) {
      if (!client.usable) throw error;
      // Its owner may have shared the inbox alone. What customers write comes in all the same.
      console.warn(`The sent e-mails of ${mailbox.address} cannot be read.`);
      isClosed = true;
    }
    if (!isClosed) await work();
    await client.mailboxOpen('INBOX', { readOnly: true });
  }

  return {
    /** Comes before the inbox is read: answers may call ours by the name that their mail server gave them. */
    noteOurs: async (): Promise<void> => {
      // Some have the folder only once something was sent.
      path ??= await pathOf(client, 'sent');
      const numbering = path && (await numberingOf(client, path));
      const end = numbering && `${numbering.uidValidity} ${numbering.uidNext}`;
      // Where the server does not tell, only a look into the folder does.
      if (end && end === readTo) return;
      await lookInto(async () => {
        await findNewMails(client, mailbox.id, 'sent');
        await noteNewCopies(client, mailbox);
      });
      readTo = end;
    },
    /** Comes after it: an answer finds its ticket only once what it answers is there. Answers whether any waits. */
    takeAnswers: async (): Promise<boolean> => {
      if (get(sql`select 1 from waitingMails where ${waiting} and at <= ${now()}`)) {
        await lookInto(async () => {
          await takeWaitingMails(client, mailbox, 'sent');
        });
      }
      return get(sql`select 1 from waitingMails where ${waiting}`) !== undefined;
    },
  };
}

const MOST_AT_ONCE = 50;

/** Those that nobody has looked at yet. */
async function noteNewCopies(client: ImapFlow, mailbox: Receiver): Promise<void> {
  const ofFolder = sql`mailboxId = ${mailbox.id} and folder = 'sent'`;
  const uids = all<{ uid: number }>(
    sql`select uid from waitingMails where ${ofFolder} and tries = 0 order by uid desc limit ${MOST_AT_ONCE}`,
  ).map(({ uid }) => uid);
  if (uids.length === 0) return;
  const uidValidity = String(openFolder(client).uidValidity);
  const noted: number[] = [];
  const mails = await client.fetchAll(uids, { headers: true, internalDate: true }, { uid: true });
  for (const mail of mails) {
    const place = { folder: 'sent', uidValidity, uid: mail.uid } as const;
    const head = mail.headers ?? Buffer.of();
    if (await isSettledByHead(mailbox, head, place, arrivalOf(mail), true)) noted.push(mail.uid);
  }
  write(() => run(sql`delete from waitingMails where ${ofFolder} and uid in ${anyOf(noted)}`));
}
