/** Chance for games; secrets are made elsewhere. `random` is as `Math.random`, and tests give their own. */
export type Random = () => number;

export const below = (count: number, random: Random = Math.random): number => Math.floor(random() * count);

export function oneOf<Item>(items: readonly Item[], random?: Random): Item {
  const item = items[below(items.length, random)];
  if (item === undefined) throw new Error('There is nothing to choose from.');
  return item;
}

export function shuffled<Item>(items: readonly Item[], random?: Random): Item[] {
  const mixed = [...items];
  for (let last = mixed.length - 1; last > 0; last--) {
    const other = below(last + 1, random);
    [mixed[last], mixed[other]] = [mixed[other] as Item, mixed[last] as Item];
  }
  return mixed;
}
