import type { ImapFlow } from 'imapflow';
import { MAIL_FOLDER_NAME } from '#shared/vocabulary/mailboxes.ts';
import { type Folder, pathOf } from '../reading/places.ts';

/** `moved`: the one named after this app. */
export type ServerFolder = Folder | 'moved' | 'trash';

const NAMES = { inbox: 'INBOX', sent: 'Sent', trash: 'Trash', moved: MAIL_FOLDER_NAME } as const;

/** The folders of a mail server by what they are for. One that is missing is made. */
export function foldersOn(client: ImapFlow): (folder: ServerFolder) => Promise<string> {
  const paths = new Map<ServerFolder, string>();
  return async (folder) => {
    const path =
      paths.get(folder) ??
      (folder === 'moved' ? undefined : await pathOf(client, folder)) ??
      (await client.mailboxCreate(NAMES[folder])).path;
    paths.set(folder, path);
    return path;
  };
}
