/** Naming a person in a text: "@" and the beginning of a name. */

/** `note`: what the writer should know before they pick the person. */
export type MentionPerson = { membershipId: string; name: string; note?: string };

/** The name being typed before the caret, and where its "@" stands. */
export function findMentionQuery(text: string, caret: number): { start: number; query: string } | null {
  const typed = /(?<!\S)@([^\s@]{0,30})$/.exec(text.slice(0, caret));
  return typed && { start: typed.index, query: typed[1] ?? '' };
}

/** The first six people with a word in their name that begins so. */
export function matchMentionPeople<Person extends MentionPerson>(
  people: readonly Person[],
  query: string,
): Person[] {
  const beginning = query.toLowerCase();
  return people
    .filter(({ name }) =>
      name
        .toLowerCase()
        .split(/\s+/)
        .some((word) => word.startsWith(beginning)),
    )
    .slice(0, 6);
}

/** How a text box looks for people: the name being typed, and whom it fits. */
type MentionSearch = { find: typeof findMentionQuery; match: typeof matchMentionPeople };

export const byWord: MentionSearch = { find: findMentionQuery, match: matchMentionPeople };

/** Chat looks anywhere in a name, and what is typed may hold its blanks. */
export const byName: MentionSearch = {
  find: (text, caret) => {
    const typed = /(?<!\S)@([\p{L}\p{M}\p{N}'’ .-]{0,30})$/u.exec(text.slice(0, caret));
    return typed && { start: typed.index, query: typed[1] ?? '' };
  },
  match: (people, query) =>
    people.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase())).slice(0, 6),
};
