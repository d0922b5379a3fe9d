/**
 * Finds new e-mails in an inbox and takes them in, one after the other. The mail server is only ever read: it numbers
 * its e-mails upwards, so it is enough to remember the last number. When it has numbered them anew, each one that came
 * since the mailbox was connected is compared with those that were taken.
 */
import type { FetchMessageObject, ImapFlow } from 'imapflow';
import { simpleParser } from 'mailparser';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { isNoRoom } from '#server/core/no-room.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { markOf } from './read-mail.ts';
import { isTaken, takeIn } from './take-in.ts';

type MailPlace = { uidValidity: string; lastUid: number; since: string };

export async function findNewMails(client: ImapFlow, mailboxId: string): Promise<void> {
  if (!client.mailbox) throw new Error('No folder is open.');
  const { uidNext } = client.mailbox;
  const uidValidity = String(client.mailbox.uidValidity);
  const place = get<MailPlace>(sql`select * from mailPlaces where mailboxId = ${mailboxId}`);
  if (!place) {
    write(() => insert('mailPlaces', { mailboxId, uidValidity, lastUid: uidNext - 1, since: now() }));
    return;
  }
  const isRenumbered = place.uidValidity !== uidValidity;
  const found = isRenumbered
    ? await untakenSince(client, mailboxId, place.since)
    : await numberedAfter(client, place.lastUid);
  if (found.length === 0 && !isRenumbered) return;
  write(() => {
    if (isRenumbered) run(sql`delete from waitingMails where mailboxId = ${mailboxId}`);
    for (const uid of found) insert('waitingMails', { mailboxId, uid, at: now() });
    const lastUid = Math.max(isRenumbered ? uidNext - 1 : place.lastUid, ...found.slice(-1));
    update('mailPlaces', { uidValidity, lastUid }, sql`mailboxId = ${mailboxId}`);
  });
}

/** Servers answer the last e-mail when there is none after it. */
async function numberedAfter(client: ImapFlow, last: number): Promise<number[]> {
  const found = (await client.search({ uid: `${last + 1}:*` }, { uid: true })) || [];
  return found.filter((uid) => uid > last).toSorted((a, b) => a - b);
}

async function untakenSince(client: ImapFlow, mailboxId: string, since: string): Promise<number[]> {
  // Servers look at the day alone, and at their own time zone's.
  const theDayBefore = new Date(Date.parse(since) - 86_400_000);
  const recent = (await client.search({ since: theDayBefore }, { uid: true })) || [];
  if (recent.length === 0) return [];
  const headers = ['message-id', 'date', 'from', 'subject'];
  const mails = await client.fetchAll(recent, { uid: true, internalDate: true, headers }, { uid: true });
  const untaken: number[] = [];
  for (const mail of mails) {
    if (new Date(mail.internalDate ?? 0) < new Date(since)) continue;
    // oxlint-disable-next-line no-await-in-loop -- one after the other, since some have to be fetched whole
    const mark = await markOnServer(client, mail);
    if (!isTaken(mailboxId, mark)) untaken.push(mail.uid);
  }
  return untaken.toSorted((a, b) => a - b);
}

async function markOnServer(
  client: ImapFlow,
  { uid, headers }: Pick<FetchMessageObject, 'uid' | 'headers'>,
): Promise<string> {
  const head = await simpleParser(headers ?? '');
  const mail = !head.messageId && (await client.fetchOne(String(uid), { source: true }, { uid: true }));
  return markOf(head, (mail && mail.source) || Buffer.of());
}

const FIRST_WAIT_MS = 60_000;
const LONGEST_WAIT_MS = 6 * 60 * 60_000;
const TRIES_TO_READ = 3;

/** One that cannot be taken in waits for another try, and those behind it go on. Answers whether any waits. */
export async function takeWaitingMails(client: ImapFlow, mailbox: Receiver): Promise<boolean> {
  const ofMailbox = sql`mailboxId = ${mailbox.id}`;
  const due = all<{ uid: number; tries: number }>(
    sql`select uid, tries from waitingMails where ${ofMailbox} and at <= ${now()} order by tries, uid`,
  );
  for (const { uid, tries } of due) {
    const one = sql`${ofMailbox} and uid = ${uid}`;
    // Before it is fetched: some servers break off at a certain e-mail each time.
    const at = fromNow(Math.min(FIRST_WAIT_MS * 2 ** tries, LONGEST_WAIT_MS));
    write(() => update('waitingMails', { tries: tries + 1, at }, one));
    // oxlint-disable-next-line no-await-in-loop -- in the order in which they came
    const mail = await client.fetchOne(String(uid), { source: true, internalDate: true }, { uid: true });
    // oxlint-disable-next-line no-await-in-loop
    const isDone = !mail || !mail.source || (await tryToTake(mailbox, mail.source, mail.internalDate, tries));
    if (isDone) write(() => run(sql`delete from waitingMails where ${one}`));
  }
  return get(sql`select 1 from waitingMails where ${ofMailbox}`) !== undefined;
}

async function tryToTake(
  mailbox: Receiver,
  source: Buffer,
  arrived: Date | string | undefined,
  tries: number,
): Promise<boolean> {
  const at = new Date(arrived ?? now()).toISOString();
  try {
    await takeIn(mailbox, source, at);
    return true;
  } catch (error) {
    console.error(`An e-mail to ${mailbox.address} could not be saved.`, error);
    if (isNoRoom(error) || tries + 1 < TRIES_TO_READ) return false;
  }
  // It is something about this very e-mail.
  await takeIn(mailbox, source, at, true);
  return true;
}
