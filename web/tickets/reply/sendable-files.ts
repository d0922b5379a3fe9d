import type { Ticket } from '#shared/records/tickets.ts';
import { isOverEmailTotal, type Uploads } from '#web/files/public/sending/uploads.ts';
import { useMailboxes } from '#web/foundation/queries.ts';

/** Whether a reply can take them as they are. */
export const canSendFiles = (uploads: Uploads, isEmail: boolean): boolean =>
  !uploads.busy && !uploads.failed && !(isEmail && isOverEmailTotal(uploads));

/** The largest e-mail that the ticket's mailbox sends. */
export function useEmailLimit({ mailbox }: Pick<Ticket, 'mailbox'>): number | undefined {
  const { data: mailboxes = [] } = useMailboxes();
  return mailboxes.find(({ id }) => id === mailbox?.id)?.maxEmailBytes;
}
