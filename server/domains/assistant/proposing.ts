/** Makes cards of what the AI engine proposes. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import type { ActionPayload, Proposed } from '#shared/rules/sibbo-actions.ts';
import { type ActionFailure, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { addAction, expireAction, failureOf, proposalOf, waitingCard } from './actions.ts';

/**
 * Part of a write. Answers why some of it has no card, each reason once. `insteadOf`: the card whose words were wanted anew; the new one
 * takes its place.
 */
export function proposeAll(
  member: Member,
  proposals: readonly Proposed[],
  place: { turnId: string; since: string },
  insteadOf: string | null,
): ActionFailure[] {
  const missing = new Set<ActionFailure>();
  const all = eachTicketOnce(proposals);
  const changes = all.filter(({ kind }) => kind === 'ticket.update').length;
  const batchId = changes > 1 ? randomUUID() : null;
  const old = insteadOf === null ? null : proposalOf(member, insteadOf);
  all.slice(0, limits.proposals).forEach((proposal, position) => {
    const isAnew = insteadOf !== null && old !== null && isSame(old, proposal);
    const replaced = isAnew ? waitingCard(member, insteadOf) : undefined;
    // It was pressed meanwhile, and nobody sends the same thing twice.
    if (isAnew && !replaced) return;
    try {
      const batch = proposal.kind === 'ticket.update' ? batchId : null;
      addAction(member, proposal, { ...place, position, batchId: batch }, replaced?.seen);
      if (isAnew) expireAction(member, insteadOf);
    } catch (error) {
      // It wanted something that cannot be, or that the person may not do.
      missing.add(failureOf(error) ?? 'unavailable');
    }
  });
  return [...missing];
}

/** Whether they are about the same, perhaps in other words. */
function isSame(one: Proposed, other: Proposed): boolean {
  const about = ({ payload }: Proposed) => ('ticketId' in payload ? payload.ticketId : null);
  return one.kind === other.kind && about(one) === about(other);
}

type Change = ActionPayload<'ticket.update'>;

/** A ticket stands on one card, with all that is to change. Those with the same changes stand there together. */
export function eachTicketOnce(proposals: readonly Proposed[]): Proposed[] {
  const sets = new Map<string, Change['set']>();
  const others: Proposed[] = [];
  for (const proposal of proposals) {
    if (proposal.kind !== 'ticket.update') {
      others.push(proposal);
      continue;
    }
    const { ticketIds, set } = proposal.payload;
    // Where two contradict each other, the first one was thought of first.
    for (const id of ticketIds) sets.set(id, { ...set, ...sets.get(id) });
  }
  const alike = Map.groupBy(sets, ([, { priority, categoryId, assigneeId, status }]) =>
    JSON.stringify({ priority, categoryId, assigneeId, status }),
  );
  const changes = [...alike.values()].flatMap((tickets) => {
    const [[, set] = ['', {}]] = tickets;
    const ids = tickets.map(([id]) => id);
    return partsOf(ids, limits.ticketIds).map(
      (ticketIds): Proposed => ({ kind: 'ticket.update', payload: { ticketIds, set } }),
    );
  });
  return [...changes, ...others];
}

const partsOf = <One>(all: readonly One[], size: number): One[][] =>
  Array.from({ length: Math.ceil(all.length / size) }, (_, part) =>
    all.slice(part * size, (part + 1) * size),
  );
