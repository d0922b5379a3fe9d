import type { ReactNode } from 'react';

const FROM_THE_RIGHT = /[\u0590-\u08ff]/;

/** "+44 20 7946 0018" or "020 7946 0018". Other numbers side by side may be a list, which does run from the right. */
const GROUPED_PHONE = /((?<!\d)(?:\+\d|0\d)[\d ()\u00a0-]{5,}\d)/;

/** Among words that run from right to left, the groups of a phone number would change places. */
export function numbersInOrder(text: string): ReactNode {
  if (!FROM_THE_RIGHT.test(text)) return text;
  return text.split(GROUPED_PHONE).map((part, place) =>
    place % 2 === 1 ? (
      // oxlint-disable-next-line react/no-array-index-key -- parts of a text have nothing but their places
      <span key={place} dir="ltr">
        {part}
      </span>
    ) : (
      part
    ),
  );
}
