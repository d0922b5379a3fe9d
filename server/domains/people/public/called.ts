/** Whom people mean by a name: "Ben", "Ben Marlow", "Jose" for José, or what everybody calls them. */
import { folded } from '#server/core/word-parts.ts';

type Called = { name: string; nickname?: string | null | undefined };

export const nameWords = (text: string): string[] => folded(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** Answers several where they share the name. Whole names count before first names, and those before all others. */
export function nameFinder<Person extends Called>(people: readonly Person[]): (said: string) => Person[] {
  const whole = new Map<string, Person[]>();
  const first = new Map<string, Person[]>();
  const others = new Map<string, Person[]>();
  for (const person of people) {
    const words = nameWords(person.name);
    const beginnings = words.map((_, place) => words.slice(0, place + 1).join(' '));
    const nickname = nameWords(person.nickname ?? '').join(' ');
    add(whole, words.join(' '), person);
    for (const name of new Set([...beginnings, nickname])) add(first, name, person);
    for (const word of new Set(words)) add(others, word, person);
  }
  return (said) => {
    const wanted = nameWords(said);
    const name = wanted.join(' ');
    // An initial is no name.
    if (name.length < 2) return [];
    const has = (person: Person) => wanted.every((word) => others.get(word)?.includes(person));
    return whole.get(name) ?? first.get(name) ?? others.get(wanted[0] ?? '')?.filter(has) ?? [];
  };
}

function add<Person>(names: Map<string, Person[]>, name: string, person: Person): void {
  const same = names.get(name);
  if (same) same.push(person);
  else names.set(name, [person]);
}

const MOST_NAME_WORDS = 4;
/** In small letters these are no names, most often. */
const OTHER_WORDS = /^(?:will|may|mark|grant|art|bill|can|so|in|an|my|free|long|day|week|sue|rose|miles)$/;

type Named<Person> = { text: string; at: number; people: Person[] };

/** The names in a sentence, each with all whom it may mean. */
export function namesIn<Person>(said: string, find: (name: string) => Person[]): Named<Person>[] {
  const words = [...said.matchAll(/[\p{L}\p{M}\p{N}’'-]+/gu)];
  const names: Named<Person>[] = [];
  let end = 0;
  for (const [at, first] of words.entries()) {
    if (at < end) continue;
    for (let next = Math.min(at + MOST_NAME_WORDS, words.length); next > at; next -= 1) {
      const last = words[next - 1] ?? first;
      const text = said.slice(first.index, last.index + last[0].length);
      const people = OTHER_WORDS.test(text) ? [] : find(text);
      if (people.length === 0) continue;
      names.push({ text, at: first.index, people });
      end = next;
      break;
    }
  }
  return names;
}

/** The sentence with another name in that place. */
export const withName = (said: string, { text, at }: Omit<Named<never>, 'people'>, name: string): string =>
  said.slice(0, at) + name + said.slice(at + text.length);
