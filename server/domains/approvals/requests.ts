/** Requests as they are stored, and as somebody reads them in chat. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { ApprovalRequest, Approver } from '#shared/records/approvals.ts';
import {
  type ApprovalDates,
  type FilledApprovalField,
  OPEN_APPROVAL_STATES,
} from '#shared/vocabulary/approvals.ts';
import { approvalTypes } from './types.ts';

/**
 * A request without `can`, since that depends on who reads it, but with the ids that joins and
 * rights need. asRequest takes these ids out again before a request is handed to a reader.
 */
export type StoredApproval = Omit<ApprovalRequest, 'can'> & {
  id: string;
  organizationId: string;
  requesterId: string;
  suggestedById: string | null;
};

/**
 * One flat row of the query in approvalsWhere: type and suggestion are still spread over columns,
 * and `fields` is still JSON text.
 */
type Row = Pick<
  StoredApproval,
  | 'id'
  | 'revision'
  | 'organizationId'
  | 'requesterId'
  | 'title'
  | 'state'
  | 'rule'
  | 'version'
  | 'suggestedById'
  | 'createdAt'
  | 'decidedAt'
> & {
  requesterName: string;
  typeKind: ApprovalRequest['type']['kind'];
  typeId: string | null;
  typeName: string;
  fields: string;
  suggestedByName: string | null;
  suggestedFrom: string | null;
  suggestedTo: string | null;
  suggestedNote: string | null;
};

/** `which` is a condition, and may end with an order and a limit. */
export function approvalsWhere(which: Sql): StoredApproval[] {
  // The suggester is joined with left joins because `suggestedById` may be null; with plain joins,
  // each request without a suggestion would drop out. `approvals.*` is named with its table, as
  // the joined tables have an `id` too.
  const rows = all<Row>(
    sql`select approvals.*, requesters.displayName as requesterName, suggesters.displayName as suggestedByName
        from approvals
          join memberships as requester on requester.id = requesterId
          join users as requesters on requesters.id = requester.userId
          left join memberships as suggester on suggester.id = suggestedById
          left join users as suggesters on suggesters.id = suggester.userId
        where ${which}`,
  );
  // Fetched together for all rows, so that three requests take two queries and not four.
  const approvers = approversOf(rows.map(({ id }) => id));
  return rows.map((row) => {
    const { id, organizationId, requesterId, title, state, rule, version, createdAt, decidedAt } = row;
    const { typeId, typeKind, typeName, suggestedById, suggestedFrom, suggestedTo } = row;
    const fields = JSON.parse(row.fields) as FilledApprovalField[];
    // `type` gets an `id` key only if `typeId` is set, which is what typeOf compares later. A
    // suggestion needs both of its dates. Its name falls back to an empty one, because the
    // suggester's membership can be deleted, which sets `suggestedById` to null and leaves the
    // dates in place.
    return {
      id,
      revision: row.revision,
      organizationId,
      requesterId,
      title,
      type: { ...(typeId !== null && { id: typeId }), kind: typeKind, name: typeName },
      state,
      requester: { name: row.requesterName },
      approvers: approvers.get(id) ?? [],
      rule,
      fields,
      dates: datesIn(fields),
      suggestedById,
      suggested:
        suggestedFrom !== null && suggestedTo !== null
          ? {
              by: { name: row.suggestedByName ?? '' },
              from: suggestedFrom,
              to: suggestedTo,
              note: row.suggestedNote,
            }
          : null,
      version,
      createdAt,
      decidedAt,
    };
  });
}

/**
 * The first date range counts, even if a type has two. Null stands both for no such field and for
 * one left empty.
 */
const datesIn = (fields: readonly FilledApprovalField[]) =>
  (fields.find(({ kind }) => kind === 'date_range')?.value ?? null) as ApprovalDates | null;

/**
 * Groups the approvers by request. A request that has none is missing from the map, so the caller
 * has to supply the empty list.
 */
function approversOf(ids: readonly string[]): Map<string, Approver[]> {
  type Answer = Omit<Approver, 'person' | 'hasLeft'> & {
    approvalId: string;
    membershipId: string;
    name: string;
    hasLeft: number;
  };
  // `place` keeps the approvers in their stored order, since the loop below appends them row by
  // row.
  const rows = all<Answer>(
    sql`select approvalId, membershipId, displayName as name, leftAt is not null as hasLeft, answer, reason, answeredAt
        from approvers join memberships on memberships.id = membershipId join users on users.id = userId
        where approvalId in ${anyOf(ids)} order by approvalId, place`,
  );
  const approvers = new Map<string, Approver[]>();
  for (const { approvalId, membershipId, name, hasLeft, ...answer } of rows) {
    // The list goes into the map before it is filled; for a second approver the same list is set
    // again, which changes nothing.
    const its = approvers.get(approvalId) ?? [];
    approvers.set(approvalId, its);
    its.push({ person: { membershipId, name }, hasLeft: hasLeft === 1, ...answer });
  }
  return approvers;
}

export function storedApproval(id: string): StoredApproval {
  const [approval] = approvalsWhere(sql`approvals.id = ${id}`);
  if (!approval) throw notFound('This request is not here any more.');
  return approval;
}

/**
 * Takes no more than the state, so it also works on a partly loaded request.
 */
export const isOpen = ({ state }: Pick<StoredApproval, 'state'>): boolean =>
  OPEN_APPROVAL_STATES.includes(state);

/** What the person may do now. Whoever asked for changes may think better of it; all other answers stand. */
export function rightsTo(approval: StoredApproval, { membershipId }: Member): ApprovalRequest['can'] {
  const { approvers, requesterId, type, state, dates, suggested, suggestedById } = approval;
  const open = isOpen(approval);
  const mine = approvers.find(({ person }) => person.membershipId === membershipId);
  // With no answer yet, all that an approver can do is open. After 'changes' they may still
  // approve or decline, but not ask for changes twice. After 'approved' this is false.
  const asked = open && mine !== undefined && (mine.answer === null || mine.answer === 'changes');
  const asks = open && requesterId === membershipId;
  // Withdrawing hangs on `suggestedById` and not on `asked`, so whoever suggested dates can take
  // them back although they have answered. For `resend`, typeOf stands last because it loads the
  // organization's types, which the cheaper conditions often spare.
  return {
    approve: asked,
    decline: asked,
    changes: asked && mine.answer === null && type.kind !== 'question',
    suggestDates: asked && dates !== null && suggested === null,
    withdraw: open && suggestedById === membershipId,
    cancel: asks,
    resend: asks && state !== 'waiting' && typeOf(approval) !== undefined,
    acceptDates: asks && suggested !== null,
    keepDates: asks && suggested !== null,
  };
}

/** The type as it is now; nothing when it is gone or switched off. */
export const typeOf = ({ organizationId, type }: Pick<StoredApproval, 'organizationId' | 'type'>) =>
  approvalTypes(organizationId).find(({ id, kind }) => id === type.id && kind === type.kind);

/**
 * The underscored names exist to leave the four ids out of the rest. Rights are worked out from
 * the whole `approval`, as they need those ids.
 */
export function asRequest(approval: StoredApproval, reader: Member): ApprovalRequest {
  const { id: _, organizationId: __, requesterId: ___, suggestedById: ____, ...request } = approval;
  return { ...request, can: rightsTo(approval, reader) };
}

/**
 * Keyed by id, because a finished request no longer carries its own. An id that matches nothing is
 * simply missing. `reader` decides what `can` says, not which requests come back.
 */
export const requestsFor = (reader: Member, ids: readonly string[]): Map<string, ApprovalRequest> =>
  new Map(
    approvalsWhere(sql`approvals.id in ${anyOf(ids)}`).map((approval) => [
      approval.id,
      asRequest(approval, reader),
    ]),
  );
