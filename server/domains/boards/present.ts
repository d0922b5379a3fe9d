import type { BoardPerson } from '#shared/records/boards.ts';
import { isPresentOn, tellBoard } from './live.ts';
import { type OnBoard, peopleOf } from './people.ts';

/** The people of a board as each of them sees the list. */
export function peopleFor(boardId: string): (reader: OnBoard) => BoardPerson[] {
  const isPresent = isPresentOn(boardId);
  const people = peopleOf(boardId).map((person) => ({ ...person, present: isPresent(person.id) }));
  return ({ personId }) => people.map((person) => ({ ...person, me: person.id === personId }));
}

/** Somebody came, went or has another role. */
export function tellPeople(boardId: string): void {
  const people = peopleFor(boardId);
  tellBoard(boardId, (reader) => ({ type: 'people', people: people(reader) }));
}
