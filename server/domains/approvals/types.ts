/** What people of an organization can ask for: the built-in types that it uses, and its own. */
import { put, withId } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, type Sql, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { namedMembers, needColleagues, thoseWho } from '#server/domains/people/public/members.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { ApprovalType } from '#shared/records/approvals.ts';
import {
  approvalTypeChangesRule,
  type NewApproval,
  type NewApprovalType,
  newApprovalTypeRule,
} from '#shared/rules/approvals.ts';
import {
  APPROVAL_BUILTIN_KINDS,
  type ApprovalRule,
  BUILTIN_APPROVAL_TYPES,
  checkApprovalValues,
  type FilledApprovalField,
} from '#shared/vocabulary/approvals.ts';

/**
 * As stored: `fields` and `approverIds` are JSON text, and `attachments` is 0 or 1.
 */
type Row = {
  id: string;
  name: string;
  fields: string;
  approverIds: string;
  rule: ApprovalRule;
  attachments: number;
};

/**
 * Shared by the list, the lookup for the routes and the search for a duplicate, so that an
 * archived type is gone for all three at once.
 */
const inUse = (organizationId: string): Sql => sql`organizationId = ${organizationId} and archivedAt is null`;

/**
 * Built-in types come first, without those that the settings switch off, then the organization's
 * own. Since typeOf searches this list, a type that drops out here also takes away the right to
 * resend its requests.
 */
export function approvalTypes(organizationId: string): ApprovalType[] {
  const { approvalsBuiltinOff } = settingsOf(organizationId);
  const builtin = APPROVAL_BUILTIN_KINDS.filter((kind) => !approvalsBuiltinOff.includes(kind)).map(
    (kind): ApprovalType => {
      const { name, attachments, fields } = BUILTIN_APPROVAL_TYPES[kind];
      // A built-in type has no `id`, so typeOf tells these apart by `kind`. The list of fields is
      // copied, so that adding to a result leaves the shared constant as it is.
      return { kind, name, attachments, fields: [...fields], approvers: [], rule: 'any' };
    },
  );
  // `rowKey` stands for the order in which the types were added; a new name does not move one.
  const rows = all<Row>(sql`select * from approvalTypes where ${inUse(organizationId)} order by rowKey`);
  const own = rows.map(({ id, name, fields, approverIds, rule, attachments }): ApprovalType => {
    // Who has left since is asked no more.
    const approvers = namedMembers(organizationId, thoseWho('chat.use', JSON.parse(approverIds) as string[]));
    return {
      id,
      kind: 'custom',
      name,
      fields: JSON.parse(fields) as ApprovalType['fields'],
      approvers,
      rule,
      attachments: attachments === 1,
    };
  });
  return [...builtin, ...own];
}

/** What somebody filled in, checked against the type. */
export function checkedFields(
  { fields }: ApprovalType,
  values: NewApproval['values'],
): FilledApprovalField[] {
  // A failed check becomes a 422 that carries the path of the value at fault along with the
  // message.
  const checked = checkApprovalValues(fields, values);
  if (checked.ok) return checked.fields;
  throw new Refusal(422, 'invalid', checked.message, [checked.path]);
}

/**
 * Finds the `:type` of a route among the types in use of the member's own organization. The
 * updates below can therefore go by `id` alone.
 */
const ownType = recordOf(
  sql`approvalTypes`,
  ({ organizationId }) => inUse(organizationId),
  'This type is not here any more.',
);

/**
 * Lists are compared as JSON text, so order counts: approvers a, b and approvers b, a make two
 * different types.
 */
const isThere = (
  organizationId: string,
  { name, fields, approverIds, rule, attachments }: NewApprovalType,
): boolean =>
  get(
    sql`select 1 from approvalTypes where ${inUse(organizationId)} and name = ${name} and rule = ${rule}
          and attachments = ${attachments} and fields = ${JSON.stringify(fields)}
          and approverIds = ${JSON.stringify(approverIds)}`,
  ) !== undefined;

/**
 * One object for the three routes that change types, so that they ask for the same right.
 */
const managed = { can: 'varno.manage' } as const;

/** Part of a write. */
const tellOfTypes = (organizationId: string) => emit({ organizationId }, { type: 'settings' });

/**
 * What a change leaves out stays undefined: `{ name: 'Trip' }` gives no JSON for the other two. An
 * empty list is truthy and still becomes '[]', so approvers can be cleared.
 */
const columnsOf = <Type extends Partial<{ fields: object; approverIds: string[] }>>({
  fields,
  approverIds,
  ...rest
}: Type) => ({
  ...rest,
  fields: fields && JSON.stringify(fields),
  approverIds: approverIds && JSON.stringify(approverIds),
});

export const typeRoutes = [
  route('GET', '/approval-types', {}, ({ member }) => ({ data: approvalTypes(member.organizationId) })),
  route('POST', '/approval-types', { ...managed, body: newApprovalTypeRule }, ({ member, body }) =>
    write(() => {
      const { organizationId } = member;
      const { id, ...type } = withId(member, body);
      // Sending the same type twice succeeds both times but leaves one row, and the second time
      // nobody is told.
      if (isThere(organizationId, type)) return;
      needColleagues(organizationId, type.approverIds, 'approverIds');
      put('approvalTypes', { id, ...columnsOf(type), archivedAt: null }, { organizationId });
      tellOfTypes(organizationId);
    }),
  ),
  route(
    'PATCH',
    '/approval-types/:type',
    { ...managed, sees: { type: ownType }, body: approvalTypeChangesRule },
    ({ member, type, body }) =>
      write(() => {
        // A change that does not mention approvers checks an empty list.
        needColleagues(member.organizationId, body.approverIds ?? [], 'approverIds');
        update('approvalTypes', columnsOf(body), sql`id = ${type.id}`);
        tellOfTypes(member.organizationId);
      }),
  ),
  route('DELETE', '/approval-types/:type', { ...managed, sees: { type: ownType } }, ({ member, type }) =>
    write(() => {
      // The row stays, so `typeId` of earlier requests keeps pointing to it; a real delete would
      // set it to null. As isThere skips archived rows, the same type can be added again later.
      update('approvalTypes', { archivedAt: now() }, sql`id = ${type.id}`);
      tellOfTypes(member.organizationId);
    }),
  ),
];
