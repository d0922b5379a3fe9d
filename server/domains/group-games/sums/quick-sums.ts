/** The sums of Math Sprint. None comes to less than 0: some phones' number pads lack the minus. */
import { below, type Random } from '../public/chance.ts';

export type QuickSum = { text: string; answer: number };

/** They get harder by and by. */
export const makeQuickSums = (count: number, random?: Random): QuickSum[] =>
  Array.from({ length: count }, (_, place) =>
    makeSum(place < count / 6 ? 10 : place < count / 2 ? 20 : 50, random),
  );

function makeSum(most: number, random?: Random): QuickSum {
  const upTo = (largest: number) => 2 + below(largest - 1, random);
  const a = upTo(most);
  const b = upTo(most);
  const factor = upTo(most > 10 ? 12 : 5);
  const other = upTo(10);
  switch (below(4, random)) {
    case 0:
      return { text: `${a} + ${b}`, answer: a + b };
    case 1:
      return { text: `${a + b} - ${b}`, answer: a };
    case 2:
      return { text: `${factor} x ${other}`, answer: factor * other };
    default:
      return { text: `${factor * other} / ${other}`, answer: factor };
  }
}
