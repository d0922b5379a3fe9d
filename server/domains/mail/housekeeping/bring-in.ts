/**
 * Brings in the e-mails from before the mailbox was connected, at a pace at which nobody notices: the inbox first and then
 * what was sent, the newest first. How far it is stands in the database, so it goes on there after a stop.
 */
import type { ImapFlow } from 'imapflow';
import { steadyInMs } from '#server/core/clock.ts';
import { run, sql, update, write } from '#server/core/database.ts';
import { isNoRoom, passes } from '#server/core/no-room.ts';
import { isStorageFull } from '#server/domains/files/public/storage.ts';
import { HISTORY_PER_MINUTE } from '#shared/vocabulary/mailboxes.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { arrivalOf } from '../reading/imap-folders.ts';
import { type Folder, openFolder } from '../reading/places.ts';
import { takeIn } from '../reading/take-in.ts';
import { olderMails } from './count-older.ts';
import { noteOlder, type OlderRow, olderRow } from './older-mail.ts';

const PACE_MS = 60_000 / HISTORY_PER_MINUTE;

type Left = { folder: Folder; path: string; uids: number[] };

/** Each call of the answer brings in one at most, and tells how long there is nothing more to do, in ms. */
export function olderMailBringer(client: ImapFlow, mailbox: Receiver): () => Promise<number> {
  let left: Left[] | undefined;
  let turn = steadyInMs();
  /** Unless somebody has paused it meanwhile. */
  const end = (changes: Partial<OlderRow>) => {
    write(() => olderRow(mailbox.id)?.state === 'running' && noteOlder(mailbox, changes));
    return Number.POSITIVE_INFINITY;
  };
  return async () => {
    if (olderRow(mailbox.id)?.state !== 'running') {
      left = undefined;
      return Number.POSITIVE_INFINITY;
    }
    const rest = turn - steadyInMs();
    if (rest > 0) return rest;
    left ??= await findLeft(client, mailbox);
    const next = left.find(({ uids }) => uids.length > 0);
    const uid = next?.uids.at(-1);
    if (!next || uid === undefined) return end({ state: 'done', folder: null });
    try {
      if (isStorageFull(mailbox.organizationId)) throw new StorageFull();
      if (await bringIn(client, mailbox, next, uid)) turn += PACE_MS;
    } catch (error) {
      if (!(error instanceof StorageFull || isNoRoom(error))) throw error;
      return end({ state: 'storage_full' });
    }
    next.uids.pop();
    return 0;
  };
}

class StorageFull extends Error {}

async function findLeft(client: ImapFlow, mailbox: Receiver): Promise<Left[]> {
  const found: Left[] = [];
  for (const folder of ['inbox', 'sent'] as const) {
    const older = await olderMails(client, mailbox.id, folder);
    if (older) found.push({ folder, path: older.path, uids: older.left });
  }
  const count = found.reduce((sum, { uids }) => sum + uids.length, 0);
  write(() => noteOlder(mailbox, { total: (olderRow(mailbox.id)?.done ?? 0) + count }));
  return found;
}

/** Answers whether it was not here yet. */
async function bringIn(
  client: ImapFlow,
  mailbox: Receiver,
  { folder, path }: Left,
  uid: number,
): Promise<boolean> {
  // Other work may have opened another one.
  if (!client.mailbox || client.mailbox.path !== path) await client.mailboxOpen(path, { readOnly: true });
  const uidValidity = String(openFolder(client).uidValidity);
  const mail = await client.fetchOne(String(uid), { source: true, internalDate: true }, { uid: true });
  /** In the transaction that takes it in, so that none is counted twice or left out. */
  const count = (isNew: boolean) => {
    update('mailPlaces', { broughtUid: uid }, sql`mailboxId = ${mailbox.id} and folder = ${folder}`);
    noteOlder(mailbox, { folder });
    const counted = isNew ? sql`done = done + 1` : sql`total = total - 1`;
    run(sql`update olderMail set ${counted} where mailboxId = ${mailbox.id}`);
  };
  let isNew = false;
  if (mail && mail.source) {
    const at = arrivalOf(mail);
    const taking = { place: { folder, uidValidity, uid }, isHistoric: true, alongside: () => count(true) };
    isNew = await takeIn(mailbox, mail.source, at, taking).catch((error: unknown) => {
      if (passes(error)) throw error;
      console.error(`An older e-mail to ${mailbox.address} could not be read.`, error);
      return takeIn(mailbox, mail.source ?? Buffer.of(), at, { ...taking, asItCame: true });
    });
  }
  if (!isNew) write(() => count(false));
  return isNew;
}
