/** Every word that pages show, in the person's language. */
import { fillPlaceholders, type LiteralText, type Word, type WordValues } from '#shared/words.ts';

export function translate<const Text extends string>(
  key: LiteralText<Text> | Word,
  values?: WordValues,
): string {
  return values ? fillPlaceholders(key, values) : key;
}
