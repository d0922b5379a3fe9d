/** What people at the demo company have asked each other. */
import { randomUUID } from 'node:crypto';
import { get, sql, update } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo, workday } from '#server/core/demo.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import {
  type ApprovalBuiltinKind,
  type ApprovalValue,
  BUILTIN_APPROVAL_TYPES,
} from '#shared/vocabulary/approvals.ts';
import { addApproval } from './asking.ts';
import { noteEvent } from './events.ts';

/**
 * People are given by first name and turned into membership ids by idOf. Without approvedAt the
 * request stays unanswered.
 */
type Asked = {
  who: string;
  title: string;
  kind: ApprovalBuiltinKind;
  values: Readonly<Record<string, ApprovalValue>>;
  approvers: readonly string[];
  at: string;
  approvedAt?: string;
};

export function writeDemoApprovals(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  // The channel has to exist before this runs, otherwise the whole demo step stops with an error.
  const channel = get<{ id: string }>(
    sql`select id from conversations where organizationId = ${organizationId} and name = 'parts-and-vans'`,
  );
  if (!channel) throw new Error('The demo company has no parts and vans.');
  for (const { who, title, kind, values, approvers, at, approvedAt } of asked()) {
    const id = randomUUID();
    // Field definitions are copied into the request along with their values. A field that the
    // sample leaves out is stored as null, not dropped.
    const { name, fields } = BUILTIN_APPROVAL_TYPES[kind];
    addApproval({ organizationId, membershipId: idOf(who) }, id, {
      type: { kind, name },
      title,
      fields: fields.map(({ key, label, kind: fieldKind }) => ({
        key,
        label,
        kind: fieldKind,
        value: values[key] ?? null,
      })),
      approverIds: approvers.map(idOf),
      rule: 'any',
      at,
    });
    addMessage(channel.id, {
      id,
      authorId: idOf(who),
      text: title,
      card: { name: 'approval', recordId: id },
      at,
    });
    const [approver] = approvers;
    // Ben's ladder has no approvedAt, so it ends here and still waits for Nora and Priya.
    if (!approvedAt || !approver) continue;
    update('approvals', { state: 'approved', decidedAt: approvedAt }, sql`id = ${id}`);
    // This marks every approver row of the request, while the history line names only the first
    // approver. The two agree as long as an approved sample has a single approver, as Jonas's has
    // with Nora.
    update('approvers', { answer: 'approved', answeredAt: approvedAt }, sql`approvalId = ${id}`);
    noteEvent({ id, organizationId }, 'approved', idOf(approver), null, approvedAt);
  }
}

/**
 * A function rather than a constant, so that workday and minutesAgo are worked out when the demo
 * is written, not when the module loads. Amounts are in hundredths: 3890 with EUR reads as 38.90
 * EUR.
 */
const asked = (): readonly Asked[] => [
  {
    who: 'Jonas',
    title: 'Wipers for van 2',
    kind: 'expense',
    values: { amount: { amount: 3890, currency: 'EUR' }, what: 'Two wipers and washer fluid' },
    approvers: ['Nora'],
    at: workday(1, '15:40'),
    approvedAt: workday(1, '16:05'),
  },
  {
    who: 'Ben',
    title: 'A new ladder for van 1',
    kind: 'budget',
    values: {
      amount: { amount: 28_900, currency: 'EUR' },
      what: 'The old one has a bent rung. This one folds, so it fits on the rack.',
    },
    approvers: ['Nora', 'Priya'],
    at: minutesAgo(52),
  },
];
