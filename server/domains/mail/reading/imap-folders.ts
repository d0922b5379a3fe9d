/**
 * Finds new e-mails in a folder and takes them in, one after the other. The mail server is only ever read: it numbers
 * its e-mails upwards, so it is enough to remember the last number. When it has numbered them anew, each one that came
 * since the mailbox was connected is compared with those that were taken.
 */

import type { FetchMessageObject, FetchQueryObject, ImapFlow } from 'imapflow';
import { simpleParser } from 'mailparser';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { passes } from '#server/core/no-room.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { waitAfter } from '#shared/wait-after.ts';
import type { ServerPlace } from '../housekeeping/server-mails.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { beginAt, type Folder, openFolder, openNumbering, placeOf, search } from './places.ts';
import { markOf } from './read-mail.ts';
import { isSettledByHead, isTaken, takeIn } from './take-in.ts';

/** In the folder that the client has open. */
export async function findNewMails(client: ImapFlow, mailboxId: string, folder: Folder): Promise<void> {
  const { uidNext, uidValidity } = await openNumbering(client);
  const place = placeOf(mailboxId, folder);
  const isNumberedAsBefore = place?.uidValidity === String(uidValidity);
  // Many a server has a folder of sent e-mails only once the first one has gone, long after the mailbox was connected.
  const { since } = place ?? placeOf(mailboxId, 'inbox') ?? {};
  const find = async () => {
    if (place && isNumberedAsBefore) return numberedAfter(client, place.lastUid);
    return since === undefined ? [] : untakenSince(client, mailboxId, since);
  };
  const found = await find();
  if (found.length === 0 && isNumberedAsBefore) return;
  const lastUid = Math.max(isNumberedAsBefore ? place.lastUid : uidNext - 1, ...found.slice(-1));
  const ofFolder = sql`mailboxId = ${mailboxId} and folder = ${folder}`;
  write(() => {
    if (!place) beginAt(mailboxId, folder, { uidNext: Math.min(uidNext, ...found.slice(0, 1)), uidValidity });
    else if (!isNumberedAsBefore) {
      run(sql`delete from waitingMails where ${ofFolder}`);
      update('mailPlaces', { olderUid: null, broughtUid: null }, ofFolder);
    }
    for (const uid of found) insert('waitingMails', { mailboxId, folder, uid, at: now() });
    update('mailPlaces', { uidValidity: String(uidValidity), lastUid }, ofFolder);
  });
}

/** Servers answer the last e-mail when there is none after it. */
async function numberedAfter(client: ImapFlow, last: number): Promise<number[]> {
  const found = await search(client, { uid: `${last + 1}:*` });
  return found.filter((uid) => uid > last).toSorted((a, b) => a - b);
}

async function untakenSince(client: ImapFlow, mailboxId: string, since: string): Promise<number[]> {
  // Servers look at the day alone, and at their own time zone's.
  const theDayBefore = new Date(Date.parse(since) - DAY_MS);
  const recent = await search(client, { since: theDayBefore });
  if (recent.length === 0) return [];
  const what = { uid: true, internalDate: true, headers: MARKING_HEADERS };
  const mails = await client.fetchAll(recent, what, { uid: true });
  const untaken: number[] = [];
  for (const mail of mails) {
    if (new Date(mail.internalDate ?? 0) < new Date(since)) continue;
    // One after the other, since some have to be fetched whole.
    const mark = await markOnServer(client, mail);
    if (!isTaken(mailboxId, mark)) untaken.push(mail.uid);
  }
  return untaken.toSorted((a, b) => a - b);
}

/** What makes an e-mail another one: see `markOf`. */
export const MARKING_HEADERS = ['message-id', 'date', 'from', 'subject'];

export async function markOnServer(
  client: ImapFlow,
  { uid, headers }: Pick<FetchMessageObject, 'uid' | 'headers'>,
): Promise<string> {
  const head = await simpleParser(headers ?? '');
  const mail = !head.messageId && (await client.fetchOne(String(uid), { source: true }, { uid: true }));
  return markOf(head, (mail && mail.source) || Buffer.of());
}

const FIRST_WAIT_MS = 60_000;
const LONGEST_WAIT_MS = 6 * HOUR_MS;
const TRIES_TO_READ = 3;

/** One that cannot be taken in waits for another try, and those behind it go on. Answers whether any waits. */
export async function takeWaitingMails(
  client: ImapFlow,
  mailbox: Receiver,
  folder: Folder,
): Promise<boolean> {
  const ofFolder = sql`mailboxId = ${mailbox.id} and folder = ${folder}`;
  const due = all<{ uid: number; tries: number }>(
    sql`select uid, tries from waitingMails where ${ofFolder} and at <= ${now()} order by tries, uid`,
  );
  const uidValidity = String(openFolder(client).uidValidity);
  for (const { uid, tries } of due) {
    const one = sql`${ofFolder} and uid = ${uid}`;
    // Before it is fetched: some servers break off at a certain e-mail each time.
    const at = fromNow(waitAfter(tries, FIRST_WAIT_MS, LONGEST_WAIT_MS));
    write(() => update('waitingMails', { tries: tries + 1, at }, one));
    const place = { folder, uidValidity, uid };
    // In the order in which they came.
    const isDone = await takeFrom(client, mailbox, { place, isLastTry: tries + 1 >= TRIES_TO_READ });
    if (isDone) write(() => run(sql`delete from waitingMails where ${one}`));
  }
  return get(sql`select 1 from waitingMails where ${ofFolder}`) !== undefined;
}

export const arrivalOf = ({ internalDate }: Pick<FetchMessageObject, 'internalDate'>): string =>
  new Date(internalDate ?? now()).toISOString();

type Taking = { place: ServerPlace; isLastTry: boolean };

async function takeFrom(client: ImapFlow, mailbox: Receiver, { place, isLastTry }: Taking): Promise<boolean> {
  const fetch = (what: FetchQueryObject) => client.fetchOne(String(place.uid), what, { uid: true });
  if (place.folder === 'sent') {
    const found = await fetch({ headers: true, internalDate: true });
    const head = found && found.headers;
    if (head && (await isSettledByHead(mailbox, head, place, arrivalOf(found), false))) return true;
  }
  const mail = await fetch({ source: true, internalDate: true });
  if (!mail || !mail.source) return true;
  const at = arrivalOf(mail);
  try {
    await takeIn(mailbox, mail.source, at, { place });
    return true;
  } catch (error) {
    console.error(`An e-mail to ${mailbox.address} could not be saved.`, error);
    if (passes(error) || !isLastTry) return false;
  }
  // It is something about this very e-mail.
  await takeIn(mailbox, mail.source, at, { place, asItCame: true });
  return true;
}
