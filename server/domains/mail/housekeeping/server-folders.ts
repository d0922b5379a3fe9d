import type { ImapFlow, ListResponse } from 'imapflow';
import { MAIL_FOLDER_NAME } from '#shared/vocabulary/mailboxes.ts';
import type { Folder } from '../reading/places.ts';

/** `moved`: the one named after this app. `archive`: where people put away what they have read. */
export type ServerFolder = Folder | 'moved' | 'trash' | 'archive';

const NAMES = {
  inbox: 'INBOX',
  sent: 'Sent',
  trash: 'Trash',
  moved: MAIL_FOLDER_NAME,
  archive: 'Archive',
} as const;
/** As mail servers mark them; of several, the first one that there is. */
const USES: Partial<Record<ServerFolder, readonly string[]>> = {
  inbox: ['\\Inbox'],
  sent: ['\\Sent'],
  trash: ['\\Trash'],
  archive: ['\\Archive', '\\All'],
};

export type ServerFolders = ReturnType<typeof foldersOn>;

/** The folders of a mail server by what they are for. */
export function foldersOn(client: ImapFlow) {
  let listed: readonly ListResponse[] | undefined;
  const find = async (folder: ServerFolder): Promise<string | undefined> => {
    listed ??= await client.list();
    const marked = USES[folder]?.map((use) => listed?.find(({ specialUse }) => specialUse === use));
    const named = listed.find(({ name }) => name === NAMES[folder]);
    return (marked?.find(Boolean) ?? named)?.path;
  };
  return {
    find,
    /** For what is to be put there: one that is missing is made. */
    make: async (folder: ServerFolder): Promise<string> =>
      (await find(folder)) ?? (await client.mailboxCreate(NAMES[folder])).path,
  };
}
