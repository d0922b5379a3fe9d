const GAP_PX = 10;
const LOOK_MS = 300;

/**
 * A ref that keeps cards above the text boxes at the window's lower edge, which `data-at-foot` marks: somebody may be about to
 * press Send. Boxes grow, and people go from page to page, so it looks again and again as long as it has the cards.
 */
export function keepAboveBoxes(cards: HTMLElement): () => void {
  const place = () => {
    // Nothing moves away from the hand.
    if (cards.matches(':hover, :focus-within')) return;
    const { left, right } = cards.getBoundingClientRect();
    const tops = [...document.querySelectorAll('[data-at-foot]')]
      .map((box) => box.getBoundingClientRect())
      .filter((box) => isAtFoot(box) && box.left < right && box.right > left)
      .map(({ top }) => top);
    cards.style.bottom = tops.length > 0 ? `${Math.round(innerHeight - Math.min(...tops)) + GAP_PX}px` : '';
  };
  place();
  const timer = setInterval(place, LOOK_MS);
  return () => {
    clearInterval(timer);
    cards.style.bottom = '';
  };
}

/** It may stand further down on a long page, or fill the window. */
const isAtFoot = ({ top, bottom, height }: DOMRect): boolean =>
  height > 0 && height < innerHeight / 2 && top < innerHeight && bottom > innerHeight - 40;
