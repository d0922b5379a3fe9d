import type { Mail } from '../reading/read-mail.ts';

export type Receiver = { id: string; organizationId: string; address: string };

/** Without `fileId` it was not kept; `note` tells why. `inline`: the HTML shows it. */
export type KeptFile = { fileId: string | null; name: string; size: number; note?: string; inline?: boolean };

/** An e-mail that came to one of the team's mailboxes, as areas get it (`takeMail`). */
export type IncomingMail = Omit<Mail, 'mark' | 'html' | 'files'> & {
  mailbox: Receiver;
  at: string;
  /** Clean, with the ids of the files that it shows. */
  html: string | null;
  attachments: KeptFile[];
  /** By which the mail server finds it again. */
  serverMailId?: number | undefined;
  /** The team wrote it, in the mailbox's own e-mail app. */
  isSent: boolean;
  /** It was copied to the mailbox, and is on its ticket as this message already. */
  copyOf?: string;
  /** It was there before the mailbox was connected. */
  isHistoric: boolean;
};
