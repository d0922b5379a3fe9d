import { all, sql } from '#server/core/database.ts';
import type { VisitMailbox } from '#shared/records/support-visits.ts';
import { MAIL_ERROR_TEXTS } from '#shared/vocabulary/mail-errors.ts';
import { withoutAddresses } from './harmless.ts';

/** Those in use first. */
export const mailboxesOf = (organizationId: string): VisitMailbox[] =>
  all<Omit<VisitMailbox, 'archived'> & { archived: number }>(
    sql`select id, name, status, lastError, removedAt is not null as archived, lastCheckedAt, lastReceivedAt
        from mailboxes where organizationId = ${organizationId} order by archived, name collate nocase, id`,
  ).map(({ name, status, lastError, archived, ...mailbox }) => ({
    ...mailbox,
    name: withoutAddresses(name),
    status: status === 'working' ? 'ok' : status,
    // Only codes that the app has words for.
    lastError: lastError === null || Object.hasOwn(MAIL_ERROR_TEXTS, lastError) ? lastError : 'unknown',
    archived: archived === 1,
  }));
