/** Mailboxes that Managers and Staff added: they wait until an Owner or Administrator approves them. */
import { all, get, sql } from '#server/core/database.ts';
import type { MailboxApproval } from '#shared/records/mailboxes.ts';
import type { MailboxAccess } from '#shared/vocabulary/mailboxes.ts';

export type MailboxRequest = {
  mailboxId: string;
  requestedById: string;
  requestedAt: string;
  access: MailboxAccess;
  people: string;
  approvedAt: string | null;
  declined: number;
  reason: string | null;
  pausedForLeaver: number;
};

export const requestOf = (mailboxId: string): MailboxRequest | undefined =>
  get(sql`select * from mailboxRequests where mailboxId = ${mailboxId}`);

/** By the ids of their mailboxes. Whoever has left keeps their name. */
export function approvalsIn(organizationId: string): Map<string, MailboxApproval> {
  const rows = all<MailboxRequest & { name: string }>(
    sql`select mailboxRequests.*, displayName as name
        from mailboxRequests join memberships on memberships.id = requestedById join users on users.id = userId
        where mailboxRequests.organizationId = ${organizationId}`,
  );
  return new Map(
    rows.map(({ mailboxId, requestedById, name, ...request }) => [
      mailboxId,
      {
        state: request.approvedAt ? 'approved' : 'pending',
        requestedBy: { membershipId: requestedById, name },
        requestedAt: request.requestedAt,
        requestedAccess: request.access,
        requestedPeople: JSON.parse(request.people) as string[],
        pausedForLeaver: request.pausedForLeaver === 1,
      },
    ]),
  );
}

/** What has become of a request, for who made it. */
export function decisionOn(
  mailboxId: string | null,
): { approved: boolean; reason: string | null } | undefined {
  const request = mailboxId === null ? undefined : requestOf(mailboxId);
  if (!request || (!request.approvedAt && !request.declined)) return undefined;
  return { approved: !request.declined, reason: request.reason };
}
