/**
 * How far the folders of a mailbox have been read on its mail server. What comes after that is new; what was there before
 * the mailbox was connected comes in only when somebody asks for it.
 */
import type { ImapFlow } from 'imapflow';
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

/** What the server calls a folder. Some have none for sent e-mails until there is one. */
export async function pathOf(client: ImapFlow, folder: Folder): Promise<string | undefined> {
  if (folder === 'inbox') return 'INBOX';
  return (await client.list()).find(({ specialUse }) => specialUse === '\\Sent')?.path;
}
