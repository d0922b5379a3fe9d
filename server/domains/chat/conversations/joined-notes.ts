/** The line that tells a channel who came, with its "Say hi". */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import type { JoinedNote } from '#shared/records/chat.ts';
import { addMessage, type StoredNote } from '../public/add-message.ts';
import type { ReadingPlace } from './conversations.ts';

/** Part of a write. */
export function announceJoin(conversationId: string, joined: StoredNote): void {
  addMessage(conversationId, { kind: 'system', extras: { joined } });
}

/** A greeting is posted with this key, so that each person greets once. */
export const greetingKey = (noteId: string) => `hi-${noteId}`;

export function joinedNoteFor(
  { membershipId }: Member,
  { id: conversationId, joined, can }: ReadingPlace,
  noteId: string,
  note: StoredNote,
): JoinedNote {
  const saidHi =
    get(
      sql`select 1 from messages where authorId = ${membershipId} and clientKey = ${greetingKey(noteId)}
          and conversationId = ${conversationId}`,
    ) !== undefined;
  const isOneself = note.people.some((person) => person.membershipId === membershipId);
  return { ...note, canSayHi: can.post && joined && !isOneself && !saidHi, saidHi };
}
