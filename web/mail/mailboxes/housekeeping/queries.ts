/** What people change, and ask to be done, on the mail server of a mailbox. Open pages hear of it. */
import type { MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import type { HistoryAction } from '#shared/vocabulary/mailboxes.ts';
import { apiRequest } from '#web/foundation/api.ts';

/**
 * `pending` and `saveSentApplies` are left out, so the type keeps callers from sending them as
 * settings. Being partial, it lets one setting be changed without repeating the others.
 */
type HousekeepingChange = Partial<
  Pick<MailboxHousekeeping, 'afterIntake' | 'serverDelete' | 'serverDeleteDays' | 'saveSent'>
>;

export const saveHousekeeping = (mailboxId: string, housekeeping: HousekeepingChange) =>
  apiRequest('PATCH', `/mailboxes/${mailboxId}`, { housekeeping });

export const tidyMailbox = (mailboxId: string) =>
  apiRequest<{ queued: number }>('POST', `/mailboxes/${mailboxId}/tidy`);

/**
 * `queued` counts the emails lined up, not those already moved; the section compares it with the
 * batch size.
 */
export const makeRoom = (mailboxId: string, olderThanMonths: number) =>
  apiRequest<{ queued: number }>('POST', `/mailboxes/${mailboxId}/make-room`, { olderThanMonths });

/**
 * The count is not in the answer typed here; the screens read it from the mailbox's `older`.
 */
export const measureOlderMail = (mailboxId: string) =>
  apiRequest('POST', `/mailboxes/${mailboxId}/older/measure`);

export const changeMailHistory = (mailboxId: string, action: HistoryAction) =>
  apiRequest('POST', `/mailboxes/${mailboxId}/history`, { action });
