import { get, sql } from '#server/core/database.ts';
import type { BoardPerson } from '#shared/records/boards.ts';
import { boardRow } from './boards.ts';
import { isPresentOn, tellBoard } from './live.ts';
import { type OnBoard, peopleOf } from './people.ts';

/** The people of a board as each of them sees the list. */
export function peopleFor(boardId: string): (reader: OnBoard) => BoardPerson[] {
  const isPresent = isPresentOn(boardId);
  const { namesHidden } = boardRow(boardId);
  // A screen that was switched off does not come back as the same one.
  const there = peopleOf(boardId).filter(({ id, kind }) => kind !== 'tv' || isPresent(id));
  const people = there.map((person) => ({
    ...person,
    // Pages number those without a name.
    name: namesHidden ? '' : person.name,
    present: isPresent(person.id),
    me: false,
  }));
  // Whoever reads the list is there, also while their stream is still opening.
  return ({ personId }) =>
    people.map((person) => (person.id === personId ? { ...person, me: true, present: true } : person));
}

/** Half a class comes within seconds: all who do so within this time are told of at once. */
const GATHERED_MS = 250;
const waiting = new Set<string>();

/** Somebody came, went or has another role. */
export function tellPeople(boardId: string): void {
  if (waiting.has(boardId)) return;
  waiting.add(boardId);
  setTimeout(() => {
    waiting.delete(boardId);
    if (!get(sql`select 1 from boards where id = ${boardId}`)) return;
    const people = peopleFor(boardId);
    tellBoard(boardId, (reader) => ({ type: 'people', people: people(reader) }));
  }, GATHERED_MS).unref();
}
