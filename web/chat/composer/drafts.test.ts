/*
 * Checks how an unsent text is kept in step between this box, the server's draft and other
 * windows. `fetch` is replaced by a stub that holds back each save until the test answers it, so a
 * test decides what is typed while a save is on its way. The store, `localStorage` and the stub
 * are reset after each test, but the list of sent messages is shared by the whole file.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '#shared/records/chat.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { saveDraft, withDraft } from './drafts.ts';
import {
  keepOutGone,
  mentionsOf,
  NOTHING,
  tagPerson,
  takeMessage,
  unsentMessage,
  writeText,
} from './unsent-message.ts';

const people = [
  { membershipId: 'ann', name: 'Ann' },
  { membershipId: 'anna', name: 'Anna' },
];
/**
 * `saved` is the text the server is known to have. Where it differs from `text`, something was
 * typed that is not saved yet.
 */
const here = (text: string, saved: string) => ({ ...NOTHING, text, saved, draftKey: 'here' });
const draft = (text: string, draftKey = 'here') => ({ text, draftKey });

// Each row has the message in the box, the draft from the server, and the text and key expected.
// If the box still holds what was saved, the server's side wins, even when it is gone. If the
// draft equals what was saved, the box wins. If both have words of their own, the draft comes
// first, then a blank line, under the draft's key.
test.each([
  ['a new place', NOTHING, undefined, ['', '']],
  ['begun elsewhere', NOTHING, draft('Half a', 'there'), ['Half a', 'there']],
  ['continued elsewhere', here('Half', 'Half'), draft('Half a'), ['Half a', 'here']],
  ['sent or emptied elsewhere', here('Half', 'Half'), undefined, ['', '']],
  ['not saved yet', here('Half a', 'Half'), draft('Half'), ['Half a', 'here']],
  ['never saved', here('Half', ''), undefined, ['Half', 'here']],
  ['emptied here', here('', 'Half'), draft('Half'), ['', 'here']],
  ['two texts', here('Here ', ''), draft('There', 'there'), ['There\n\nHere', 'there']],
])('%s: what the box holds', (_, message, kept, expected) => {
  const { text, draftKey } = withDraft(message, kept, people);
  expect([text, draftKey]).toEqual(expected);
});

test('a text from elsewhere tags the people whose whole names it holds', () => {
  expect(mentionsOf(withDraft(NOTHING, draft('@Anna, and ann'), people))).toEqual(['anna']);
});

const place = { writerId: 'me', conversationId: 'c', parentId: null };
/**
 * Nothing empties this list, so a message pushed by one test is still there for the tests after
 * it.
 */
const said: Partial<ChatMessage>[] = [];
type Saved = { text: string; draftKey: string };

/** The server's side; each save waits for its answer. */
function answerSaves(): { saves: Saved[]; answer: (status?: number, kept?: string) => Promise<void> } {
  const saves: Saved[] = [];
  // Held in the order of the saves; each call of `answer` releases the oldest.
  const waiting: ((response: Response) => void)[] = [];
  vi.stubGlobal('fetch', async (_: string, { method, body }: { method: string; body: string }) => {
    // Reading is answered at once with what was said. Every other method counts as a save.
    if (method === 'GET') return Response.json({ messages: said, data: [] });
    saves.push(JSON.parse(body) as Saved);
    return await new Promise<Response>((resolve) => waiting.push(resolve));
  });
  const answer = async (status = 204, text = '') => {
    const error = { code: status === 409 ? 'sent' : 'internal', message: '' };
    waiting.shift()?.(
      status === 204 ? new Response(null, { status }) : Response.json({ error, text }, { status }),
    );
    // A timer runs after the pending promise callbacks, so the store has taken in the answer, and
    // a following save has started, before the test goes on.
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { saves, answer };
}

// Without wiping, the text and the stored key of one test would be found by the next, as they
// share one place.
afterEach(() => {
  wipeDevice();
  vi.unstubAllGlobals();
});

test('each text has a key of its own, and one save follows the other', async () => {
  const { saves, answer } = answerSaves();
  const store = unsentMessage(place);
  writeText(store, 'Hel');
  void saveDraft(place, store);
  writeText(store, 'Hello');
  void saveDraft(place, store);
  // The second call sends nothing while the first save is under way; "Hello" follows once that is
  // answered.
  expect(saves).toHaveLength(1);
  await answer();
  expect(saves.map(({ text }) => text)).toEqual(['Hel', 'Hello']);

  // Sent while its last save is on its way, which the server then refuses.
  takeMessage(store);
  writeText(store, 'And');
  await answer(409);
  // The refusal belongs to the text that was taken, so it must not mark the new one as saved.
  expect(store.get()).toMatchObject({ text: 'And', saved: '' });
  void saveDraft(place, store);
  await answer();
  // The saves are "Hel", "Hello" and "And". The first two belong to one message, the third to the
  // next.
  const [first, , next] = saves;
  expect(next?.text).toBe('And');
  expect(next?.draftKey).not.toBe(first?.draftKey);
  expect(store.get().saved).toBe('And');
});

test('words from another device come into the box, beside what is typed meanwhile', async () => {
  const { saves, answer } = answerSaves();
  const store = unsentMessage(place);
  writeText(store, 'Here');
  void saveDraft(place, store);
  writeText(store, 'Here, too');
  // The server answers with a text that has "There" in front. What was typed since the save, ",
  // too", is put onto that.
  await answer(200, 'There\nHere');
  expect(store.get()).toMatchObject({ text: 'There\nHere, too', saved: 'There\nHere' });
  // Joining leaves the box ahead of the server again, so another save goes out by itself, naming
  // in `known` the text it builds on.
  expect(saves[1]).toMatchObject({ text: 'There\nHere, too', known: 'There\nHere' });
  await answer();
});

test('what was sent from elsewhere is over', async () => {
  const { answer } = answerSaves();
  const store = unsentMessage(place);
  writeText(store, 'Hello ag');
  // "Hello ag" is how this sent message begins, so the refused draft is taken as part of it and
  // the box is emptied.
  said.push({ author: { membershipId: 'me' } as ChatMessage['author'], text: 'Hello again' });
  void saveDraft(place, store);
  await answer(409);
  expect(store.get()).toEqual(NOTHING);
});

test('what another window has sent does not come back from this one, which heard of it late', async () => {
  const { answer } = answerSaves();
  const store = unsentMessage(place);
  const stop = keepOutGone(store);
  writeText(store, 'Hello');
  const { draftKey } = store.get();
  void saveDraft(place, store);
  // The device was wiped after the test before, so the only key is the one for this text.
  const [key = ''] = Object.keys(localStorage);

  // The other window sends it and empties the box; this one writes once more before it hears of that.
  localStorage.removeItem(key);
  await answer();
  expect(localStorage.getItem(key)).toContain('Hello');
  const goneKey = 'varno.unsent.gone';
  localStorage.setItem(goneKey, JSON.stringify({ draftKeys: [draftKey] }));
  // A browser sends storage events to other windows, not to the one that writes, so the test
  // dispatches them itself. The list of gone keys is announced before the text.
  for (const heard of [goneKey, key]) window.dispatchEvent(new StorageEvent('storage', { key: heard }));
  expect(store.get()).toEqual(NOTHING);
  expect(localStorage.getItem(key)).toBeNull();

  // Nor does it come back where the other window wrote it.
  localStorage.setItem(key, JSON.stringify({ text: 'Hello', draftKey }));
  // The draft key is already known as gone, so the same text under it is refused and removed from
  // storage again.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  expect(store.get()).toEqual(NOTHING);
  expect(localStorage.getItem(key)).toBeNull();
  stop();
});

test('what was not sent with it goes on under a new key; what cannot be saved stays on the device', async () => {
  const { saves, answer } = answerSaves();
  const store = unsentMessage(place);
  writeText(store, 'Hello again, all');
  void saveDraft(place, store);
  await answer(409);
  // The sent "Hello again" of the test before is not the whole of this text, so the words are kept
  // and saved once more without being asked for.
  expect(saves.map(({ text }) => text)).toEqual(['Hello again, all', 'Hello again, all']);
  expect(saves[1]?.draftKey).not.toBe(saves[0]?.draftKey);
  // After a failure of the server the text stays in the box as unsaved, and no further save starts
  // by itself.
  await answer(503);
  expect(store.get()).toMatchObject({ text: 'Hello again, all', saved: '' });
  expect(saves).toHaveLength(2);
});

test('only people who were picked are tagged, by their whole names', () => {
  const store = unsentMessage(place);
  writeText(store, '@Anna and @Ben');
  for (const person of people) tagPerson(store, person);
  expect(mentionsOf(store.get())).toEqual(['anna']);
});
