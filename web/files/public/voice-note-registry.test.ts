/*
 * Fills the page-wide registry with players of several messages and checks which unheard note
 * follows a given one, and which players a start pauses. Nothing is unregistered, so the order of
 * the calls to `note` counts.
 */
import { expect, test, vi } from 'vitest';
import { type VoiceNote, voiceNoteRegistry } from './voice-note-registry.ts';

function note(
  fileId: string,
  seq: number,
  more: { mine?: boolean; conversationId?: string } = {},
): VoiceNote {
  // Appending in call order gives notes with an equal `seq` a place after each other, which
  // `follows` compares.
  const player = document.body.appendChild(document.createElement('div'));
  const owner = { messageId: fileId, conversationId: 'tea', seq, author: 'Ann', mine: false, ...more };
  const act = { play: vi.fn<() => void>(), pause: vi.fn<() => void>(), stop: () => {}, setSpeed: () => {} };
  const made = { fileId, owner, place: () => player, ...act };
  voiceNoteRegistry.register(made);
  return made;
}

test('after a note comes the next one that the person has not heard, and none of their own', () => {
  const first = note('first', 1);
  const inThread = note('first', 1);
  const sameMessage = note('second', 1);
  const own = note('own', 2, { mine: true });
  const later = note('later', 3);
  note('elsewhere', 2, { conversationId: 'milk' });
  voiceNoteRegistry.markHeard('first');
  // Both have `seq` 1, so the place on the page decides; `inThread` drops out because its `fileId`
  // is heard.
  expect(voiceNoteRegistry.nextUnheard(first)).toBe(sameMessage);
  voiceNoteRegistry.markHeard('second');
  expect(voiceNoteRegistry.nextUnheard(sameMessage)).toBe(later);
  expect(voiceNoteRegistry.nextUnheard(own)).toBe(later);
  expect(voiceNoteRegistry.nextUnheard(later)).toBeUndefined();

  // The same note may show twice: the one in the thread stops too.
  voiceNoteRegistry.pauseOthers(first);
  expect([first, inThread, later].map(({ pause }) => vi.mocked(pause).mock.calls.length)).toEqual([0, 1, 1]);
});
