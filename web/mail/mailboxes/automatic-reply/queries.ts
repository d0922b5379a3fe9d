/*
 * Saves a mailbox's automatic reply with a PATCH that carries nothing else.
 */
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { apiRequest } from '#web/foundation/api.ts';

export const saveAcknowledgement = (mailboxId: string, acknowledgement: Mailbox['acknowledgement']) =>
  apiRequest('PATCH', `/mailboxes/${mailboxId}`, { acknowledgement });
