/** Makes cards of what the AI engine proposes. */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import { partsOf } from '#shared/parts-of.ts';
import type { ActionPayload, Proposed } from '#shared/rules/sibbo-actions.ts';
import { type ActionFailure, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { drawCard, type Found, failureOf, findFor } from './doors.ts';
import { addAction, expireAction, waitingCard } from './stored.ts';

/** A card whose words were wanted anew, as it stood when Sibbo began to write. */
type Old = { id: string; proposal: Proposed };
type Ready = { proposal: Proposed; found: Found };
/** `anew`: the new words for the old card. */
type ReadyCards = { anew: Ready | null; others: Ready[] };

/** Before the write in which they are drawn: asks other servers what they know of them. */
export async function readyCards(
  member: Member,
  proposals: readonly Proposed[],
  old: Old | null,
): Promise<ReadyCards> {
  const cards = eachTicketOnce(proposals);
  const isAnew = (card: Proposed) => old !== null && isSame(old.proposal, card);
  const anew = cards.find(isAnew);
  const ready = async (proposal: Proposed): Promise<Ready> => ({
    proposal,
    found: await findFor(member, proposal),
  });
  const others = cards.filter((card) => !isAnew(card)).slice(0, limits.proposals);
  return {
    anew: old && anew ? await ready(inOtherWords(old.proposal, anew)) : null,
    others: await Promise.all(others.map(ready)),
  };
}

/** Part of a write. Answers why some of it has no card, each reason once. The new words for `old` take its place. */
export function proposeAll(
  member: Member,
  { anew, others }: ReadyCards,
  { turnId, since }: { turnId: string; since: string },
  old: Old | null,
): ActionFailure[] {
  const missing = new Set<ActionFailure>();
  const add = (
    { proposal, found }: Ready,
    position: number,
    batchId: string | null,
    earlier?: unknown,
  ): boolean => {
    const drawn = drawOrTell(member, proposal, { since, earlier, found });
    if (typeof drawn === 'string') missing.add(drawn);
    else addAction(member, proposal.kind, drawn, { turnId, position, batchId, since });
    return typeof drawn !== 'string';
  };

  if (old && anew) {
    const waiting = waitingCard(member, old.id, old.proposal);
    // It was pressed meanwhile, and nobody sends the same thing twice; or the person wrote other words, and theirs count.
    if (!waiting) missing.add('changed');
    else if (add(anew, 0, null, waiting.earlier)) expireAction(member, old.id);
  }
  const isChange = ({ proposal }: Ready) => proposal.kind === 'ticket.update';
  const batchId = others.filter(isChange).length > 1 ? randomUUID() : null;
  others.forEach((card, place) => add(card, place + 1, isChange(card) ? batchId : null));
  return [...missing];
}

/** The card, or why there is none: it wanted something that cannot be, or that the person may not do. */
function drawOrTell(...what: Parameters<typeof drawCard>): ReturnType<typeof drawCard> | ActionFailure {
  try {
    return drawCard(...what);
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('Sibbo could not make a card.', error);
    return failureOf(error) ?? 'unavailable';
  }
}

/** Whether they are about the same, perhaps in other words. */
function isSame(one: Proposed, other: Proposed): boolean {
  const about = ({ payload }: Proposed) => ('ticketId' in payload ? payload.ticketId : null);
  return one.kind === other.kind && about(one) === about(other);
}

/** All that is no words stays as the person left it. */
function inOtherWords(old: Proposed, anew: Proposed): Proposed {
  const { body, subject } = anew.payload as { body?: string; subject?: string };
  return {
    ...old,
    payload: { ...old.payload, ...(body && { body }), ...(subject && { subject }) },
  } as Proposed;
}

type Change = ActionPayload<'ticket.update'>;

/** A ticket stands on one card, with all that is to change. Those with the same changes stand there together. */
function eachTicketOnce(proposals: readonly Proposed[]): Proposed[] {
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
