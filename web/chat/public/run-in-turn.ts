export type InTurn<Item> = {
  /** The items that are done. */
  sent: Item[];
  /** The one that stopped the rest. */
  failed: { target: Item; error: unknown } | null;
};

/** Does something for one item after the other, and stops at the first that fails. It never fails itself. */
export async function runInTurn<Item>(
  items: readonly Item[],
  step: (item: Item, place: number) => Promise<unknown>,
): Promise<InTurn<Item>> {
  const sent: Item[] = [];
  for (const [place, item] of items.entries()) {
    try {
      await step(item, place);
    } catch (error) {
      return { sent, failed: { target: item, error } };
    }
    sent.push(item);
  }
  return { sent, failed: null };
}
