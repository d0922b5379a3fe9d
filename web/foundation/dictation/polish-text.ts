import { POLISH_MAX_CHARS } from '#shared/vocabulary/dictation.ts';
import { askToPolish, type PolishChoice } from './queries.ts';

/** Polishes as much of a text as goes at a time. The rest stays behind it as it is. */
export async function polishText(text: string, choice: PolishChoice): Promise<string> {
  const length = lengthToPolish(text);
  const { text: polished } = await askToPolish(text.slice(0, length), choice);
  // As boxes have it: they take the whole for another text otherwise.
  return polished.replace(/\r\n?/g, '\n') + text.slice(length);
}

/** Up to the last whole word, where there is one. */
export function lengthToPolish(text: string): number {
  if (text.length <= POLISH_MAX_CHARS) return text.length;
  const lastSpace = /\s\S*$/.exec(text.slice(0, POLISH_MAX_CHARS + 1))?.index ?? 0;
  return lastSpace > 0 ? lastSpace : POLISH_MAX_CHARS;
}
