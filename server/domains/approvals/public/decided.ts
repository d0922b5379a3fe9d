import type { ApprovalRequest } from '#shared/records/approvals.ts';
import { isOpen, storedApproval } from '../requests.ts';

/** A request that has its final answer. */
type DecidedRequest = Pick<ApprovalRequest, 'title' | 'type' | 'dates' | 'fields'> & {
  id: string;
  requesterId: string;
  state: 'approved' | 'declined' | 'cancelled';
  /** The approver whose answer decided it; nobody where it was cancelled. */
  decidedById: string | null;
  reason: string | null;
  decidedAt: string;
};

/** Nothing as long as it waits for somebody. */
export function decidedRequest(approvalId: string): DecidedRequest | undefined {
  const approval = storedApproval(approvalId);
  const { id, title, type, dates, fields, requesterId, approvers, state, decidedAt } = approval;
  if (isOpen(approval)) return undefined;
  const last = approvers
    .filter(({ answer }) => answer === state)
    .toSorted((a, b) => (a.answeredAt ?? '').localeCompare(b.answeredAt ?? ''))
    .at(-1);
  return {
    id,
    title,
    type,
    dates,
    fields,
    requesterId,
    state: state as DecidedRequest['state'],
    decidedById: last?.person.membershipId ?? null,
    reason: last?.reason ?? null,
    decidedAt: decidedAt ?? '',
  };
}
