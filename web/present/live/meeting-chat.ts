/** What people in the room of a presentation write to each other, and who of the invited ones is there. */
import { memberIdentity, memberIdentityPattern } from '#shared/vocabulary/presentations.ts';
import type { MeetingChatLine } from './live-room.ts';

const MOST_LINES = 200;
export const MOST_CHAT_TEXT = 500;

/** The list itself when the line is in it already. Only the newest ones stay. */
export function addChatLine(
  lines: readonly MeetingChatLine[],
  line: MeetingChatLine,
  most = MOST_LINES,
): readonly MeetingChatLine[] {
  const isKnown = lines.some(({ from, id }) => from === line.from && id === line.id);
  return isKnown ? lines : [...lines, line].slice(-most);
}

/** In one line. Empty when there is nothing to send. */
export const cleanChatText = (text: string): string =>
  text.replace(/\s+/g, ' ').trim().slice(0, MOST_CHAT_TEXT).trim();

export function markPeopleInRoom<Person extends { membershipId: string }>(
  people: readonly Person[],
  identities: readonly string[],
): (Person & { in: boolean })[] {
  const here = new Set(identities);
  return people.map((person) => ({ ...person, in: here.has(memberIdentity(person.membershipId)) }));
}

export const isMemberIdentity = (identity: string): boolean => memberIdentityPattern.test(identity);
