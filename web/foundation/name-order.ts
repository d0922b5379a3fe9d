/** The order of names in the reader's alphabet: "Ärzte" stands beside "Arzt", not behind "Zoe". */
import { currentLanguage } from './words.ts';

let collator: Intl.Collator | undefined;
let madeFor: string | undefined;

/**
 * In English these stand in the same order without the alphabet's table, for which a slow computer takes 30 ms. All names
 * of channels are so, and the sidebar needs them first.
 */
const isPlain = (name: string) => /^[a-z\d-]*$/.test(name);

export function compareNames(one: string, other: string): number {
  const language = currentLanguage();
  if (language === 'en' && isPlain(one) && isPlain(other)) return one < other ? -1 : Number(one > other);
  if (!collator || language !== madeFor) {
    collator = new Intl.Collator(language);
    madeFor = language;
  }
  return collator.compare(one, other);
}

export const byTitle = <Titled extends { title: string }>(rows: readonly Titled[]): Titled[] =>
  rows.toSorted((one, other) => compareNames(one.title, other.title));

export const byName = <Named extends { name: string }>(rows: readonly Named[]): Named[] =>
  rows.toSorted((one, other) => compareNames(one.name, other.name));
