/** How wide texts are. Measuring is the slow part of drawing them, so each word is measured once. */

/** How wide a text is at a font size. */
export type Measure = (text: string, size: number) => number;

/** What measuring needs of a canvas. */
export type TextPaper = { font: string; measureText: (text: string) => { width: number } };

export const BOARD_FONT =
  "'Hanken Grotesk Variable', 'Hanken Grotesk', system-ui, -apple-system, 'Segoe UI', sans-serif";

export const fontOf = (weight: number, size: number, italic = false): string =>
  `${italic ? 'italic ' : ''}${weight} ${size}px ${BOARD_FONT}`;

/** Widths grow with the size, so they are measured at one. */
const MEASURED_AT = 100;
const MOST_WORDS = 2000;

const widths = new Map<string, Map<string, number>>();
const toClear = new Set<() => void>();

export function textMeasurer(
  paper: TextPaper,
  { weight, italic }: { weight: number; italic: boolean },
): Measure {
  const font = fontOf(weight, MEASURED_AT, italic);
  const known = widths.get(font) ?? new Map<string, number>();
  widths.set(font, known);
  return (text, size) => {
    let width = known.get(text);
    if (width === undefined) {
      if (known.size >= MOST_WORDS) known.clear();
      paper.font = font;
      width = paper.measureText(text).width;
      known.set(text, width);
    }
    return (width * size) / MEASURED_AT;
  };
}

/** Also forgets what was worked out from the widths. */
export const onClearTextCaches = (clear: () => void): void => void toClear.add(clear);

/** Once another font has loaded, all texts have other widths. */
export function clearTextCaches(): void {
  widths.clear();
  for (const clear of toClear) clear();
}
