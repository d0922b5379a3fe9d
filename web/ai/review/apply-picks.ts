/** Changes the tickets that somebody ticked, by the steps of an ask, and knows how that is taken back. */
import type { ReviewItem } from '#shared/records/qimo-reviews.ts';
import type { SkippedTicket } from '#shared/records/tickets.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askStep } from '../asks/quick-actions.tsx';
import { newRunKeys, type RunKeys, runOptionSteps, takeBack, type Undo } from '../asks/run-steps.ts';
import { hasOwners, type PickKind } from './pick-words.ts';

/** `person`: who gets it, where the kind is about that. */
export type Pick = { item: ReviewItem; person: string | null };

type PicksApplied = {
  changed: number;
  skipped: SkippedTicket[];
  undo: Undo | null;
  /** Why it ended early. What was done before can be taken back. */
  error: unknown;
};

/** The same for as long as somebody tries the same again, so that nothing is done twice. */
export type PickKeys = Map<string, RunKeys>;

export async function applyPicks(
  kind: PickKind,
  picks: readonly Pick[],
  keys: PickKeys,
): Promise<PicksApplied> {
  const seen = new Map(picks.map(({ item: { ticket, version } }) => [ticket.id, version]));
  const undo: Undo = { requests: [], lost: null, seen, key: newClientKey() };
  const applied: PicksApplied = { changed: 0, skipped: [], undo: null, error: null };
  // One step for each person.
  for (const [person, theirs] of Map.groupBy(picks, (pick) => pick.person)) {
    const action = kind === 'thanks' ? 'done' : 'spam';
    const option = {
      steps: [hasOwners(kind) ? askStep('assign', { assigneeId: person }) : askStep(action)],
    };
    const tickets = theirs.map(({ item }) => item.ticket);
    const same = JSON.stringify([person, theirs.map(({ item }) => [item.ticket.id, item.version])]);
    const runKeys = keys.get(same) ?? newRunKeys(option);
    keys.set(same, runKeys);
    // One after the other, so that a failure leaves the rest alone.
    const run = await runOptionSteps(option, tickets, { seen, keys: runKeys });
    applied.changed += run.changed.size;
    applied.skipped.push(...run.skipped);
    undo.requests.unshift(...run.undo);
    undo.lost = run.failure?.lost ?? null;
    applied.error = run.failure?.error ?? null;
    if (run.failure) break;
    keys.delete(same);
  }
  return { ...applied, undo: undo.requests.length > 0 || undo.lost ? undo : null };
}

/** What is applied after that is meant anew, also where nobody knows what became of it before. */
export function putPicksBack(undo: Undo, keys: PickKeys): ReturnType<typeof takeBack> {
  keys.clear();
  return takeBack(undo);
}
