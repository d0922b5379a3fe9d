import { now } from '#server/core/clock.ts';
import { insert } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import type { ApprovalEventKind } from '#shared/vocabulary/approvals.ts';

/** Part of a write: a line of the request's history. */
export function noteEvent(
  { id: approvalId, organizationId }: { id: string; organizationId: string },
  kind: ApprovalEventKind,
  actorId: string | null,
  reason: string | null = null,
  at = now(),
): void {
  insert('approvalEvents', { approvalId, organizationId, kind, actorId, reason, at });
}

/** Whoever has the record on the screen. */
export const tellOfApprovals = (organizationId: string): void =>
  emit({ organizationId }, { type: 'approvals' });
