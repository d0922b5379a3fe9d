/** The area of each kind of action: it draws the card, and says why something cannot be. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import type { SibboActionOf } from '#server/core/assistant.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import type { ActionKind, Proposed } from '#shared/rules/sibbo-actions.ts';
import { ACTION_FAILURES, type ActionFailure } from '#shared/vocabulary/sibbo.ts';

// oxlint-disable-next-line typescript/no-explicit-any -- the area of each kind reads what it has written itself
export type Door = SibboActionOf<any, any, any, any, any>;

/** Nothing where no area does this yet. */
export function doorOf(kind: ActionKind): Door | undefined {
  for (const [, actions] of fromAreas('sibboActions')) {
    const door: Door | undefined = actions[kind];
    if (door) return door;
  }
  return undefined;
}

export function needDoor(member: Member, kind: ActionKind): Door {
  const door = doorOf(kind);
  if (!door) throw new Refusal(409, 'not_yet', 'Sibbo can’t do that yet.');
  if (door.can && !member.permissions.includes(door.can)) throw forbidden();
  return door;
}

/** Why something is over for good; nothing where it may still work later. */
export function failureOf(error: unknown): ActionFailure | undefined {
  if (!(error instanceof Refusal) || error.code === 'unavailable') return undefined;
  const named = ACTION_FAILURES.find((one) => one === error.code);
  return named ?? (error.status === 404 ? 'gone' : error.status === 403 ? 'not_allowed' : undefined);
}

/** What a row keeps of a proposal. */
export type Drawn = { payload: string; card: string; seen: string };

/** What other servers know of it, or their refusal, thrown when the card is drawn. */
export type Found = () => unknown;
export const nothingFound: Found = () => undefined;

/** Asks them, before the write in which the card is drawn. */
export async function findFor(
  member: Member,
  { kind, payload }: Proposed,
  earlier?: unknown,
): Promise<Found> {
  try {
    const found: unknown = await needDoor(member, kind).find?.(member, payload, earlier);
    return () => found;
  } catch (error) {
    return () => {
      throw error;
    };
  }
}

/**
 * Draws the card, and changes nothing. Refuses what the person may not do, or what cannot be. `earlier`: what was seen for the card
 * whose place it takes.
 */
export function drawCard(
  member: Member,
  { kind, payload }: Proposed,
  { found = nothingFound, ...when }: { since: string; earlier?: unknown; found?: Found },
): Drawn {
  const door = needDoor(member, kind);
  const { card, seen } = door.propose(member, payload, { ...when, found: found() });
  return {
    payload: JSON.stringify(payload),
    card: JSON.stringify(card),
    seen: JSON.stringify(seen ?? null),
  };
}
