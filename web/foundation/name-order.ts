/** The order of names in the reader's alphabet: "Ärzte" stands beside "Arzt", not behind "Zoe". */
import { currentLanguage } from './words.ts';

let collator = new Intl.Collator('en');
let madeFor = 'en';

export function compareNames(one: string, other: string): number {
  const language = currentLanguage();
  if (language !== madeFor) {
    collator = new Intl.Collator(language);
    madeFor = language;
  }
  return collator.compare(one, other);
}

export const byTitle = <Titled extends { title: string }>(rows: readonly Titled[]): Titled[] =>
  rows.toSorted((one, other) => compareNames(one.title, other.title));

export const byName = <Named extends { name: string }>(rows: readonly Named[]): Named[] =>
  rows.toSorted((one, other) => compareNames(one.name, other.name));
