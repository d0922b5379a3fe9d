/**
 * How far the folders of a mailbox have been read on its mail server. What comes after that is new; what was there before
 * the mailbox was connected comes in only when somebody asks for it.
 */
import type { ImapFlow, MailboxObject, SearchObject } from 'imapflow';
import { now } from '#server/core/clock.ts';
import { get, insert, sql } from '#server/core/database.ts';

/** Those that are read. `sent` has what people write in the mailbox's own e-mail app. */
export type Folder = 'inbox' | 'sent';

type MailPlace = {
  uidValidity: string;
  lastUid: number;
  since: string;
  olderUid: number | null;
  broughtUid: number | null;
};

/** How the mail server numbers the e-mails of a folder. */
export type Numbering = { uidValidity: bigint; uidNext: number };
export type Places = Partial<Record<Folder, Numbering>>;

export const placeOf = (mailboxId: string, folder: Folder): MailPlace | undefined =>
  get<MailPlace>(sql`select * from mailPlaces where mailboxId = ${mailboxId} and folder = ${folder}`);

/** Part of a write: whatever is there by now is older mail. */
export function beginAt(mailboxId: string, folder: Folder, { uidValidity, uidNext }: Numbering): void {
  insert('mailPlaces', {
    mailboxId,
    folder,
    uidValidity: String(uidValidity),
    lastUid: uidNext - 1,
    since: now(),
    olderUid: uidNext,
  });
}

/**
 * For a mailbox that is being added: kept with `keepPlaces`, they see to it that what customers write while it waits for
 * its approval, or is paused, comes in afterwards.
 */
export async function placesNow(client: ImapFlow): Promise<Places> {
  const places: Places = {};
  for (const folder of ['inbox', 'sent'] as const) {
    const path = await pathOf(client, folder);
    const numbering = path === undefined ? undefined : await numberingOf(client, path);
    if (numbering) places[folder] = numbering;
  }
  return places;
}

/** Part of a write. */
export function keepPlaces(mailboxId: string, places: Places): void {
  for (const folder of ['inbox', 'sent'] as const) {
    const numbering = places[folder];
    if (numbering && !placeOf(mailboxId, folder)) beginAt(mailboxId, folder, numbering);
  }
}

export async function numberingOf(client: ImapFlow, path: string): Promise<Numbering | undefined> {
  const status = await client.status(path, { uidNext: true, uidValidity: true });
  if (!status || status.uidNext === undefined || status.uidValidity === undefined) return undefined;
  return { uidNext: status.uidNext, uidValidity: status.uidValidity };
}

/**
 * Of the folder that is open. Many servers leave out the next number: whatever comes has a higher one than the last e-mail
 * that is there.
 */
export async function openNumbering(client: ImapFlow): Promise<Numbering> {
  const { exists, uidValidity, ...told } = openFolder(client);
  const uidNext = told.uidNext as number | undefined;
  if (uidNext !== undefined) return { uidNext, uidValidity };
  if (exists === 0) return { uidNext: 1, uidValidity };
  const last = await client.fetchOne('*', { uid: true });
  // All that is there would pass for new.
  if (!last) throw new Error('The mail server does not tell its last e-mail.');
  return { uidNext: last.uid + 1, uidValidity };
}

export function openFolder(client: ImapFlow): MailboxObject {
  if (!client.mailbox) throw new Error('No folder is open.');
  return client.mailbox;
}

/** The numbers of e-mails in the open folder. A search that the server refuses has not found out that there are none. */
export async function search(client: ImapFlow, query: SearchObject): Promise<number[]> {
  const found = await client.search(query, { uid: true });
  if (!found) throw new Error('The mail server refused to search.');
  return found;
}

/** What the server calls a folder. Some have none for sent e-mails until there is one. */
export async function pathOf(client: ImapFlow, folder: Folder): Promise<string | undefined> {
  if (folder === 'inbox') return 'INBOX';
  return (await client.list()).find(({ specialUse }) => specialUse === '\\Sent')?.path;
}
