/** Time off that people ask for in another program. It is asked and answered here like any other request. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { directWith } from '#server/domains/chat/public/direct.ts';
import type { ApprovalRequest, ApprovalType } from '#shared/records/approvals.ts';
import { type ApprovalDates, BUILTIN_APPROVAL_TYPES } from '#shared/vocabulary/approvals.ts';
import { addApproval } from '../asking.ts';
import { storedApproval } from '../requests.ts';
import { checkedFields } from '../types.ts';

export { decideElsewhere } from '../answers.ts';

type TimeOff = Pick<ApprovalRequest, 'title' | 'rule'> & { dates: ApprovalDates; reason: string | null };

/** Part of a write: asks where requester and approvers are among themselves. Answers the request's id. */
export function askForTimeOff(
  requester: Member,
  approverIds: readonly string[],
  { title, rule, dates, reason }: TimeOff,
): string {
  // Also where the organization does not offer it for requests from here.
  const { fields, ...leave } = BUILTIN_APPROVAL_TYPES.leave;
  const type: ApprovalType = { ...leave, kind: 'leave', fields: [...fields], approvers: [], rule };
  const filled = checkedFields(type, { dates, reason });
  const id = randomUUID();
  addApproval(requester, id, { type, title, fields: filled, approverIds: [...approverIds], rule });
  return addMessage(directWith(requester, approverIds), {
    id,
    text: title,
    authorId: requester.membershipId,
    card: { name: 'approval', recordId: id },
    concerns: { approval: approverIds },
  });
}

/** How the request stands, and where it was asked. */
export function placeOfRequest(
  approvalId: string,
): Pick<ApprovalRequest, 'state'> & { conversationId: string } {
  const place = get<{ conversationId: string }>(
    sql`select conversationId from messages where id = ${approvalId}`,
  );
  return { state: storedApproval(approvalId).state, conversationId: place?.conversationId ?? '' };
}
