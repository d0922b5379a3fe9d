/** Counts the e-mails from before the mailbox was connected, and what they would take up here. */

import { setImmediate as nextTurn } from 'node:timers/promises';
import type { ImapFlow, MessageStructureObject } from 'imapflow';
import { write } from '#server/core/database.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { beginAt, type Folder, openNumbering, pathOf, placeOf, search } from '../reading/places.ts';
import { noteOlder, olderRow } from './older-mail.ts';

/** What comes in one answer is read in one go, and everybody else waits for that. */
const AT_ONCE = 50;

/** Answers whether somebody wanted to know. */
export async function countOlderMail(
  client: ImapFlow,
  mailbox: { id: string; organizationId: string },
): Promise<boolean> {
  if (!olderRow(mailbox.id)?.measuring) return false;
  const inbox = await measure(client, mailbox.id, 'inbox');
  const sent = await measure(client, mailbox.id, 'sent');
  write(() => {
    const { done = 0 } = olderRow(mailbox.id) ?? {};
    noteOlder(mailbox, {
      measuring: false,
      error: null,
      count: inbox.count,
      bytes: inbox.bytes,
      storeBytes: inbox.storeBytes,
      sentCount: sent.count,
      sentBytes: sent.bytes,
      sentStoreBytes: sent.storeBytes,
      total: done + inbox.left + sent.left,
    });
  });
  return true;
}

async function measure(client: ImapFlow, mailboxId: string, folder: Folder) {
  const sizes = { count: 0, left: 0, bytes: 0, storeBytes: 0 };
  const older = await olderMails(client, mailboxId, folder);
  if (!older) return sizes;
  for (let place = 0; place < older.uids.length; place += AT_ONCE) {
    const some = older.uids.slice(place, place + AT_ONCE);
    const mails = client.fetch(some, { size: true, bodyStructure: true }, { uid: true });
    for await (const { size = 0, bodyStructure } of mails) {
      sizes.count += 1;
      sizes.bytes += size;
      sizes.storeBytes += bodyStructure ? storedBytes(bodyStructure) : 0;
    }
    await nextTurn();
  }
  return { ...sizes, left: older.left.length };
}

/** Of its files. In an e-mail, four characters stand for three bytes, with a break after each line. */
function storedBytes(part: MessageStructureObject): number {
  const { type, disposition, encoding, size = 0, childNodes = [] } = part;
  if (childNodes.length > 0) return childNodes.reduce((sum, child) => sum + storedBytes(child), 0);
  if (type.startsWith('text/') && disposition !== 'attachment') return 0;
  return encoding?.toLowerCase() === 'base64' ? Math.round((size / 78) * 57) : size;
}

/**
 * Opens the folder and answers the numbers of its older e-mails, the first one first, and of those that have not been
 * brought in yet. Nothing where the server has no such folder.
 */
export async function olderMails(
  client: ImapFlow,
  mailboxId: string,
  folder: Folder,
): Promise<{ path: string; uids: number[]; left: number[] } | undefined> {
  const path = await pathOf(client, folder);
  if (path === undefined) return undefined;
  await client.mailboxOpen(path, { readOnly: true });
  const numbering = await openNumbering(client);
  if (!placeOf(mailboxId, folder)) write(() => beginAt(mailboxId, folder, numbering));
  const place = placeOf(mailboxId, folder);
  if (!place) throw new Error('It has just been written.');
  const isSame = place.uidValidity === String(numbering.uidValidity);
  const { olderUid, broughtUid } = isSame ? place : { olderUid: null, broughtUid: null };
  const uids =
    olderUid === null ? await arrivedBefore(client, place.since) : await numberedBelow(client, olderUid);
  return { path, uids, left: broughtUid === null ? uids : uids.filter((uid) => uid < broughtUid) };
}

async function numberedBelow(client: ImapFlow, uid: number): Promise<number[]> {
  if (uid <= 1) return [];
  return search(client, { uid: `1:${uid - 1}` });
}

async function arrivedBefore(client: ImapFlow, since: string): Promise<number[]> {
  // Servers look at the day alone, and at their own time zone's.
  const theDayAfter = new Date(Date.parse(since) + 2 * DAY_MS);
  const found = await search(client, { before: theDayAfter });
  const older: number[] = [];
  for (let place = 0; place < found.length; place += AT_ONCE) {
    const mails = client.fetch(found.slice(place, place + AT_ONCE), { internalDate: true }, { uid: true });
    for await (const { uid, internalDate } of mails) {
      if (new Date(internalDate ?? 0) < new Date(since)) older.push(uid);
    }
  }
  return older.toSorted((a, b) => a - b);
}
