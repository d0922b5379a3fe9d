/** What somebody asks for becomes a message. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, sql } from '#server/core/database.ts';
import { cardPost, type MessageCard } from '#server/core/message-card.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { namedMembers, needColleagues } from '#server/domains/people/public/members.ts';
import type { ApprovalRequest, ApprovalType } from '#shared/records/approvals.ts';
import type { Conversation } from '#shared/records/chat.ts';
import { approvalMessageRule, type NewApproval } from '#shared/rules/approvals.ts';
import type { FilledApprovalField } from '#shared/vocabulary/approvals.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import { noteEvent, tellOfApprovals } from './events.ts';
import { requestsFor, typeOf } from './requests.ts';
import { checkedFields } from './types.ts';

/**
 * The request takes the id of the message that carries it, so either one leads to the other
 * without a lookup table. All checks run before addApproval writes: guests first, then type,
 * files, fields and approvers. The approver ids go back under concerns as well as into the
 * approvers table.
 */
export const approvalCard: MessageCard<ApprovalRequest> = {
  inPlaceOfText: true,
  read: requestsFor,
  post: cardPost('approval', approvalMessageRule, (member, { approval, fileIds }, conversation, id) => {
    if (member.guest) throw forbidden();
    const type = chosenType(member, approval);
    if (fileIds.length > 0 && !type.attachments) {
      throw new Refusal(422, 'invalid', 'No files go with this kind of request.', ['fileIds']);
    }
    const fields = checkedFields(type, approval.values);
    // An approver named twice would otherwise get two rows and two places. The Set keeps the first
    // occurrence, so a, b, a becomes a, b.
    const approverIds = [...new Set(approval.approverIds)];
    needReaders(member, approverIds, conversation);
    addApproval(member, id, {
      type,
      title: approval.title,
      fields,
      approverIds,
      rule: approval.rule ?? 'any',
    });
    return { recordId: id, text: approval.title, fileIds, concerns: { approval: approverIds } };
  }),
};

/**
 * A built-in type arrives as a plain string and is looked up by its kind; an organization's own
 * type arrives as an object and is looked up as custom by its id. When typeOf finds nothing, the
 * request is refused with 422 on the type field.
 */
function chosenType({ organizationId }: Member, { type }: Pick<NewApproval, 'type'>): ApprovalType {
  const given = typeof type === 'string' ? { kind: type } : { kind: 'custom' as const, id: type.id };
  const found = typeOf({ organizationId, type: { ...given, name: '' } });
  if (found) return found;
  throw new Refusal(422, 'invalid', 'Nobody can ask for this any more. Choose something else.', ['type']);
}

/** Whoever cannot read the conversation would never see what they are asked. */
function needReaders(
  { organizationId, membershipId }: Member,
  approverIds: readonly string[],
  conversation: Conversation,
): void {
  if (approverIds.includes(membershipId)) {
    throw new Refusal(422, 'invalid', 'Choose somebody else: this is your own request.', ['approverIds']);
  }
  needColleagues(organizationId, approverIds, 'approverIds');
  // Only the first approver without access is named, even where several lack it.
  const [outside] = namedMembers(
    organizationId,
    approverIds.filter((id) => !canRead(id, conversation)),
  );
  if (!outside) return;
  const message = `${outside.name} cannot read this conversation, and would never see the request.`;
  throw new Refusal(422, 'invalid', message, ['approverIds']);
}

type NewRequest = Pick<NewApproval, 'title' | 'approverIds'> & {
  type: Pick<ApprovalType, 'id' | 'kind' | 'name'>;
  fields: readonly FilledApprovalField[];
  rule: ApprovalRequest['rule'];
  at?: string;
};

/** Part of the write that adds the message with the id. */
export function addApproval(
  { organizationId, membershipId }: Pick<Member, 'organizationId' | 'membershipId'>,
  id: string,
  { type, title, fields, approverIds, rule, at = now() }: NewRequest,
): void {
  // The history line below gets this same moment, so request and first event agree even when the
  // time had to be shifted.
  const createdAt = freeMoment(organizationId, at);
  insert('approvals', {
    id,
    organizationId,
    requesterId: membershipId,
    title,
    typeKind: type.kind,
    typeId: type.id,
    typeName: type.name,
    rule,
    fields: JSON.stringify(fields),
    createdAt,
  });
  // The index is stored as place, which keeps the order in which approvers were chosen; the first
  // one gets 0.
  approverIds.forEach((approverId, place) => {
    insert('approvers', { approvalId: id, place, membershipId: approverId, organizationId });
  });
  noteEvent({ id, organizationId }, 'asked', membershipId, null, createdAt);
  tellOfApprovals(organizationId);
}

/** The record is read page by page, and each page begins after the time at which the one before ended. */
function freeMoment(organizationId: string, at: string): string {
  // Each step moves one millisecond on until the organization has no request at that time: with
  // .000 and .001 taken, the answer is .002. Times are compared as text, so callers should pass
  // the form that toISOString gives. Other organizations may share a moment.
  const isTaken = get(
    sql`select 1 from approvals where organizationId = ${organizationId} and createdAt = ${at}`,
  );
  return isTaken ? freeMoment(organizationId, new Date(Date.parse(at) + 1).toISOString()) : at;
}
