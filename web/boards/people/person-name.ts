/** What people are called on a board, also where the host hides the names. */
import type { BoardPerson } from '#shared/records/boards.ts';
import { translate } from '#web/foundation/words.ts';

/** Screens on a wall and the assistant are there too, but nobody counts them. */
export const countsAsPerson = ({ kind }: Pick<BoardPerson, 'kind'>): boolean =>
  kind !== 'tv' && kind !== 'sibbo';

export function personName(people: readonly BoardPerson[], person: Pick<BoardPerson, 'id' | 'name'>): string {
  if (person.name) return person.name;
  const place = people.filter(countsAsPerson).findIndex(({ id }) => id === person.id);
  return translate('Person {n}', { n: Math.max(0, place) + 1 });
}

export const presentPeople = (people: readonly BoardPerson[]): BoardPerson[] =>
  people.filter((person) => person.present && countsAsPerson(person));
