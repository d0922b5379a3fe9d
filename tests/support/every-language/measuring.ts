/** Runs in the page: finds the texts that do not fit where they stand. */

export type Misfit = {
  /** `cut`: by the box around it; `out`: of its box or the window; `over`: another text; `broken`: a button's label. */
  kind: 'cut' | 'out' | 'over' | 'broken';
  text: string;
  /** Tells the same place in another language. */
  place: string;
  /** Within the window. */
  box: [x: number, y: number, width: number, height: number];
};

/**
 * Goes over the page three times: first each text node, then the placeholders of inputs and
 * textareas, and last the pairs of text lines collected on the first round. Boxes are in window
 * coordinates, and a text scrolled out of the window is left out, so the result depends on where
 * the page stands when this is called.
 */
export function findMisfits(): Misfit[] {
  type Line = { node: Text; element: Element; place: string; box: DOMRect };
  const page = window as unknown as { varnoNodes?: WeakMap<Node, number>; varnoNodeCount?: number };
  // The numbers stay on the window between calls. A text node whose words were replaced in place
  // keeps its number, so `place` is the same in the next language; a node created anew gets a new
  // one.
  const numbers = (page.varnoNodes ??= new WeakMap());
  const numberOf = (node: Node) => {
    const number = numbers.get(node) ?? (page.varnoNodeCount = (page.varnoNodeCount ?? 0) + 1);
    numbers.set(node, number);
    return number;
  };
  const misfits: Misfit[] = [];
  const add = (kind: Misfit['kind'], { node, place, box }: Line) =>
    misfits.push({
      kind,
      text: node.data.trim().slice(0, 120),
      place: `${kind} ${place}`,
      box: [box.x, box.y, box.width, box.height],
    });
  // Goes from the element itself outwards and stops before the body. The callers rely on this
  // order: they take the nearest few, or stop at the first fixed one.
  const above = (element: Element) => {
    const all: Element[] = [];
    for (let one: Element | null = element; one && one !== document.body; one = one.parentElement)
      all.push(one);
    return all;
  };
  const isPainted = ({ backgroundColor, borderTopWidth, borderTopStyle }: CSSStyleDeclaration) =>
    !/, 0\)$|transparent/.test(backgroundColor) ||
    (borderTopStyle !== 'none' && Number.parseFloat(borderTopWidth) > 0);
  /** What is left of a box within all that cuts it. */
  const seenPart = (element: Element, box: DOMRect) => {
    let [left, top, right, bottom] = [box.left, box.top, box.right, box.bottom];
    // Each cutting box can only make the rest smaller: a text from 10 to 200 in a box from 0 to
    // 120 keeps 10 to 120.
    for (const one of above(element)) {
      const { overflowX, position, clipPath } = getComputedStyle(one);
      if (overflowX !== 'visible' || clipPath !== 'none') {
        const edge = one.getBoundingClientRect();
        [left, top] = [Math.max(left, edge.left), Math.max(top, edge.top)];
        [right, bottom] = [Math.min(right, edge.right), Math.min(bottom, edge.bottom)];
      }
      // A fixed element usually stands against the window, so what scrolls or clips further out
      // does not cut it. Its own edges have been applied by now.
      if (position === 'fixed') break;
    }
    // If nothing is left, the width or height is negative: a left edge of 300 and a right one of
    // 200 give -100. The callers' checks for a least size drop such boxes.
    return new DOMRect(left, top, right - left, bottom - top);
  };

  const lines: Line[] = [];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const element = node.parentElement;
    if (!(node instanceof Text) || !element || node.data.trim() === '') continue;
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    if (element.closest('option, script, style, noscript, svg')) continue;
    // A range measures the words themselves; the element's box could be much larger than its text.
    const range = document.createRange();
    range.selectNodeContents(node);
    const place = String(numberOf(node));
    const whole = range.getBoundingClientRect();
    const seen = seenPart(element, whole);
    // Out of the window, or there for screen readers alone.
    if (seen.width < 2 || seen.height < 2 || seen.bottom < 0 || seen.top > innerHeight) continue;
    const own = [...range.getClientRects()].filter(({ width }) => width > 1);
    // Pieces of one row can differ slightly in height. Tops of 100 and 101 both give 25 and a top
    // of 120 gives 30, so these three boxes count as two rows.
    const rows = new Set(own.map(({ top }) => Math.round(top / 4))).size;
    for (const box of own) {
      const part = seenPart(element, box);
      if (part.width > 1 && part.height > 1) lines.push({ node, element, place, box: part });
    }
    const line: Line = { node, element, place, box: seen };

    // What has scrolled under the foot of its dialog shows later.
    const front = document.elementFromPoint(seen.x + seen.width / 2, seen.y + seen.height / 2);
    // Something that neither holds the text nor lies in it covers its middle. The rows of this
    // text are in `lines` already, since `isOver` looks for itself at what lies in front.
    if (front && !front.contains(element) && !element.contains(front)) continue;

    const around = above(element);
    // Only `hidden` and `clip` count, as what scrolls can still be reached. The pixel or two of
    // tolerance leaves room for rounding.
    const cutter = around.slice(0, 5).find((one) => {
      const { overflowX, overflowY } = getComputedStyle(one);
      return (
        (/hidden|clip/.test(overflowX) && one.scrollWidth > one.clientWidth + 1) ||
        (/hidden|clip/.test(overflowY) && one.scrollHeight > one.clientHeight + 2)
      );
    });
    if (cutter) add('cut', line);
    // The text out of its button, or the button out of its panel.
    const boxes = around.filter((one) => isPainted(getComputedStyle(one))).slice(0, 2);
    // The order is text, nearest painted box, next painted box. Each is compared with the one
    // after it, so the last has no `outer`, and a text without painted boxes passes.
    const edges = [seen, ...boxes.map((one) => one.getBoundingClientRect())];
    const sticksOut = edges.some((inner, place) => {
      const outer = edges[place + 1];
      // At place 0 there is no box before, so the position of the text's own element decides; at
      // place 1 it is that of the nearest painted box.
      if (!outer || getComputedStyle(boxes[place - 1] ?? element).position === 'absolute') return false;
      return (
        inner.left < outer.left - 1 ||
        inner.right > outer.right + 1 ||
        inner.top < outer.top - 3 ||
        inner.bottom > outer.bottom + 3
      );
    });
    if (sticksOut || seen.left < -1 || seen.right > innerWidth + 1) add('out', line);
    // Buttons as large as a card have lines of their own.
    const button = element.closest<HTMLElement>('button, [role=tab], [role=button], summary');
    if (rows > 1 && button && button.offsetHeight < 60) add('broken', line);
  }

  // A placeholder is no text node that the walk above could meet, so its width is measured on a
  // canvas in the font of its input.
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  for (const box of document.querySelectorAll<HTMLInputElement>('input[placeholder]')) {
    const { font, paddingLeft, paddingRight } = getComputedStyle(box);
    if (!pen || box.value !== '' || !box.checkVisibility()) continue;
    pen.font = font;
    // `clientWidth` includes the padding. With 200 and a padding of 12 on both sides, 176 remain:
    // a placeholder 177 wide still passes, one of 178 is reported.
    const room = box.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    if (pen.measureText(box.placeholder).width <= room + 1) continue;
    const { x, y, width, height } = box.getBoundingClientRect();
    misfits.push({
      kind: 'cut',
      text: box.placeholder,
      place: `placeholder ${numberOf(box)}`,
      box: [x, y, width, height],
    });
  }

  for (const box of document.querySelectorAll('textarea:placeholder-shown')) {
    if (!box.checkVisibility() || box.scrollHeight <= box.clientHeight + 2) continue;
    const { x, y, width, height } = box.getBoundingClientRect();
    misfits.push({
      kind: 'cut',
      text: box.getAttribute('placeholder') ?? '',
      place: `placeholder ${numberOf(box)}`,
      box: [x, y, width, height],
    });
  }

  const isOver = (one: Line, other: Line) => {
    const left = Math.max(one.box.left, other.box.left);
    const right = Math.min(one.box.right, other.box.right);
    const top = Math.max(one.box.top, other.box.top);
    const bottom = Math.min(one.box.bottom, other.box.bottom);
    // Line boxes are higher than their letters, so neighbours may touch a little: rows from 100 to
    // 120 and from 116 to 136 share 4 and do not count.
    if (right - left < 3 || bottom - top < 5) return false;
    // A dialog or a bar that lies over the page hides what is under it.
    const stack = document.elementsFromPoint((left + right) / 2, (top + bottom) / 2);
    const places = [one, other].map(({ element }) => stack.indexOf(element));
    // The stack begins with the frontmost element, so the smaller index is the upper one. An
    // element that is not at this point has -1 and sorts first, so checking `upper` covers both.
    const [upper = -1, lower = -1] = places.toSorted((a, b) => a - b);
    const under = stack[lower];
    if (upper < 0 || !under) return false;
    return !stack
      .slice(0, lower)
      .some((layer) => !layer.contains(under) && isPainted(getComputedStyle(layer)));
  };
  const byTop = lines.toSorted((a, b) => a.box.top - b.box.top);
  for (const [index, one] of byTop.entries()) {
    for (const other of byTop.slice(index + 1)) {
      // The rows are sorted by their tops, so once one begins below this bottom, all later ones
      // do. Without the sorting, this would miss pairs.
      if (other.box.top > one.box.bottom) break;
      if (one.node !== other.node && isOver(one, other))
        add('over', { ...one, place: `${one.place} ${other.place}` });
    }
  }
  return misfits;
}
