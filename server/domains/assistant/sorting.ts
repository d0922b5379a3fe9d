/** New tickets are offered to those who can have them, and nothing else comes of sorting. */
import type { Member } from '#server/core/accounts.ts';
import { answeredBefore, takersOf } from '#server/domains/tickets/public/giving-out.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import type { AgentAnswerReply, AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { TicketBrief } from '#shared/rules/sibbo-lookups.ts';

/**
 * Both lists are made from the same ids. `takers` is also what `possibleChanges` later holds the
 * proposals against, so a ticket that is missing there cannot be changed by sorting.
 */
export function peopleFor(
  member: Member,
  fresh: readonly TicketBrief[],
): Pick<AgentEngineInput, 'takers' | 'answeredBefore'> {
  const ids = fresh.map(({ id }) => id);
  return { takers: takersOf(ids), answeredBefore: answeredBefore(member, ids) };
}

/** What the person has left out stays out, unless they asked for it. */
export function possibleChanges(
  { proposals, backIds = [] }: Pick<AgentAnswerReply, 'proposals' | 'backIds'>,
  { takers = [], leftOutIds = [] }: Pick<AgentEngineInput, 'takers' | 'leftOutIds'>,
): AgentAnswerReply['proposals'] {
  // From groups to single tickets: tickets a and b with the person p become a to [p] and b to [p].
  // If a ticket stood in two groups, the later one would count.
  const people = new Map(
    takers.flatMap(({ ticketIds, personIds }) => ticketIds.map((id) => [id, personIds] as const)),
  );
  // A ticket that was left out is treated below as if it had never been offered.
  for (const id of leftOutIds) if (!backIds.includes(id)) people.delete(id);
  return proposals.flatMap((proposal) => {
    if (proposal.kind !== 'ticket.update') return [];
    const { ref, kind } = proposal;
    const { assigneeId, ...others } = proposal.payload.set;
    const fresh = proposal.payload.ticketIds.filter((id) => people.has(id));
    // Without an assignee this stays empty, and the other changes go to all the tickets.
    const theirs = new Set(fresh.filter((id) => assigneeId && people.get(id)?.includes(assigneeId)));
    const change = (ticketIds: string[], set: ActionPayload<'ticket.update'>['set']) =>
      ticketIds.length > 0 && Object.keys(set).length > 0 ? [{ ref, kind, payload: { ticketIds, set } }] : [];
    // One proposal can become two. If a, b and c shall go to Cleo with high priority and she
    // cannot have c, then a and b get both, and c the priority alone. Had the assignee been the
    // only change, c would drop out.
    return [
      ...change([...theirs], { ...others, assigneeId }),
      ...change(
        fresh.filter((id) => !theirs.has(id)),
        others,
      ),
    ];
  });
}
