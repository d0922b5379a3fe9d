/**
 * The visit that goes on, for all that can be shown in it. `SupportBanner` keeps it up to date: hundreds of messages ask here,
 * and nothing of it is asked of the server a second time.
 */
import type { SupportVisit } from '#shared/records/support-visits.ts';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { createStore } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { showItem, stopShowingItem } from './queries.ts';

type Now = {
  visit: SupportVisit | null;
  /** The ids of the showings, by kind and id of what is shown. */
  shown: ReadonlyMap<string, string>;
};

const nobody: Now = { visit: null, shown: new Map() };

export const visitNow = createStore<Now>(nobody);

const keyOf = (kind: ShownItemKind, itemId: string) => `${kind} ${itemId}`;

export function keepVisit(visit: SupportVisit | null): void {
  const shown = visit?.shown.map(({ id, kind, itemId }) => [keyOf(kind, itemId), id] as const);
  visitNow.set(visit ? { visit, shown: new Map(shown) } : nobody);
}

export const isShownIn = ({ shown }: Now, kind: ShownItemKind, itemId: string): boolean =>
  shown.has(keyOf(kind, itemId));

/** Answers what the person is told. */
export async function showToSupport(kind: ShownItemKind, itemId: string): Promise<string | void> {
  const { visit } = visitNow.get();
  if (!visit) return;
  await orWords(showItem(visit.id, kind, itemId), translate("Couldn't show it to Halvo Support. Try again."));
  return translate('Shown to Halvo Support until the visit ends.');
}

export async function stopShowing(kind: ShownItemKind, itemId: string): Promise<string | void> {
  const { visit, shown } = visitNow.get();
  const shownId = shown.get(keyOf(kind, itemId));
  if (!visit || !shownId) return;
  await orWords(stopShowingItem(visit.id, shownId), translate("Couldn't stop showing it. Try again."));
  return translate('No longer shown to Halvo Support.');
}

async function orWords(asked: Promise<void>, words: string): Promise<void> {
  try {
    await asked;
  } catch (error) {
    throw new UserError(words, { cause: error });
  }
}
