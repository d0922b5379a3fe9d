/*
 * Checks how stretches of messages are joined, updated, shortened and read again, against small
 * worlds built from `seq` numbers. `stretch` makes both the loaded state and the pages;
 * `serverWith` cuts pages from such a range and records each request, so a test can check the
 * result and its cost. `ends` reduces a stretch to its edges, size and open sides, which makes
 * ranges of thousands of messages comparable at a glance.
 */
import { expect, test } from 'vitest';
import type { MessagePage } from '#shared/records/chat.ts';
import { conversationWith, messageWith } from '../testing.tsx';
import { joined, readAgain, readFirst, type Stretch, shortened, withMessage } from './stretch.ts';

const conversation = conversationWith();
/**
 * The id follows from `seq`, so a page and a stretch that share a number share a message: `joined`
 * pairs them by id.
 */
const message = (seq: number, text = '') => messageWith({ id: `m${seq}`, seq, text });

/** The messages from one `seq` to another, of a conversation that has `count`. */
function stretch(from: number, to: number, count = 500, text = ''): Stretch {
  // A `to` one below `from` gives length 0, as in `stretch(9, 8)`: an empty page whose flags are
  // still set.
  const messages = Array.from({ length: to - from + 1 }, (_, place) => message(from + place, text));
  return { conversation, messages, hasMore: from > 1, hasNewer: to < count };
}

/** A server with `count` messages, and what it was asked. */
function serverWith(count: number, text = '') {
  const asked: object[] = [];
  const read = async (place: { before?: number; limit?: number }): Promise<MessagePage> => {
    asked.push(place);
    // `before` is exclusive, and without it the end is `count`. With 500 messages and `before:
    // 127`, the default of 50 gives 77 to 126.
    const last = Math.min(count, (place.before ?? count + 1) - 1);
    return stretch(Math.max(1, last - (place.limit ?? 50) + 1), last, count, text);
  };
  return { asked, read };
}

const ends = ({ messages, hasMore, hasNewer }: Stretch) => [
  hasMore && '…',
  messages[0]?.seq,
  messages.length,
  messages.at(-1)?.seq,
  hasNewer && '…',
];

// The fourth row joins an older answer: 101 lies behind the page, so it stays, and so does the
// stretch's own `hasNewer`. In the last row the empty page claims more on both sides, yet
// `hasMore` turns false, or the list would go on asking for nothing.
test.each([
  ['earlier messages', stretch(51, 100, 100), stretch(1, 50, 100), [false, 1, 100, 100, false]],
  ['later messages', stretch(1, 50, 100), stretch(51, 100, 100), [false, 1, 100, 100, false]],
  ['the newest page again', stretch(1, 100, 100), stretch(52, 101, 101), [false, 1, 101, 101, false]],
  ['what was loaded meanwhile', stretch(1, 101, 101), stretch(51, 100, 100), [false, 1, 101, 101, false]],
  ['nothing, though there should be more', stretch(9, 20, 20), stretch(9, 8), [false, 9, 12, 20, false]],
])('a stretch takes %s', (_what, loaded, page, expected) => {
  expect(ends(joined(loaded, page))).toEqual(expected);
});

test('joining a page again changes nothing, and a changed message changes only itself', () => {
  const loaded = stretch(1, 100, 100);
  // The clone shares no object with what is loaded, so `toBe` passes only if equal content keeps
  // the old references up to the stretch itself.
  expect(joined(loaded, structuredClone(stretch(51, 100, 100)))).toBe(loaded);
  const page = stretch(51, 100, 100);
  // Place 9 of a page that starts at 51 is message 60.
  const changed = joined(loaded, { ...page, messages: page.messages.with(9, message(60, 'Edited')) });
  expect(changed.messages.filter((one, place) => one !== loaded.messages[place])).toEqual([
    message(60, 'Edited'),
  ]);
});

// The flags decide at the edges: 9 is dropped after 5 and 6 because newer ones are known to be
// missing between them, while 4 is added after 3 because the stretch reaches the end.
test.each([
  ['a new one at the end', stretch(1, 3, 3), message(4), [1, 2, 3, 4]],
  [
    'one that others overtook',
    { ...stretch(1, 1, 3), messages: [message(1), message(3)] },
    message(2),
    [1, 2, 3],
  ],
  ['none beyond what is loaded', stretch(5, 6, 9), message(9), [5, 6]],
  ['none before it', stretch(5, 6, 6), message(2), [5, 6]],
  ['no reply of a thread', stretch(1, 2, 2), { ...message(3), parentId: 'm1' }, [1, 2]],
  ['the first of all', { ...stretch(1, 0, 0), hasMore: false, hasNewer: false }, message(1), [1]],
])('a stretch takes %s', (_what, loaded, added, expected) => {
  expect(withMessage(loaded, added).messages.map(({ seq }) => seq)).toEqual(expected);
  // The same message may arrive twice; the second time it must find itself by id and add nothing.
  expect(withMessage(withMessage(loaded, added), added).messages).toHaveLength(expected.length);
});

test('a poll asks for the newest page however much is loaded; who doubts everything reads everything', async () => {
  const loaded = stretch(1, 5000, 5000, 'old');
  const server = serverWith(5003, 'new');
  const polled = await readAgain(server.read, () => loaded, false);
  // The one page holds 4954 to 5003 and so touches the loaded 5000; nothing further back is
  // needed.
  expect(server.asked).toEqual([{}]);
  expect(ends(polled)).toEqual([false, 1, 5003, 5003, false]);
  const renewed = await readAgain(server.read, () => loaded, true);
  expect(renewed.messages.every(({ text }) => text === 'new')).toBe(true);
  // One request for the poll, then 5003 messages in pages of 100: 50 full ones and a last one with
  // 3.
  expect(server.asked).toHaveLength(1 + 51);
});

test('whoever missed some pages gets them, and whoever missed very many begins anew', async () => {
  // The pages start at 351, 251, 151 and 51; the last reaches into the loaded 51 to 100, so the
  // gap is closed and 350 messages stand together.
  const few = serverWith(400);
  expect(ends(await readAgain(few.read, () => stretch(51, 100, 100), false))).toEqual([
    '…',
    51,
    350,
    400,
    false,
  ]);
  const many = serverWith(90_000);
  const anew = await readAgain(many.read, () => stretch(51, 100, 100), false);
  // Reading stops at the eleventh page without touching 100. That page run replaces the old
  // stretch, since joining it would hide a gap.
  expect(many.asked.length).toBeLessThan(15);
  expect(anew.messages.at(-1)?.seq).toBe(90_000);
  expect(anew.messages[0]?.seq).toBeGreaterThan(100);
});

test('an older stretch is read again where it is', async () => {
  const { asked, read } = serverWith(500);
  expect(ends(await readAgain(read, () => stretch(101, 200), false))).toEqual(['…', 101, 100, 200, '…']);
  // With newer messages beyond the stretch, the request starts just behind its last one instead of
  // at the end of the conversation.
  expect(asked).toEqual([{ before: 201 }]);
});

test('whoever goes back to an older message also sees what followed it, however many replies came in its thread', async () => {
  const beyondThread = stretch(900, 924, 1000);
  // Nothing after 101 comes with the first page, as if thread replies had used up the numbers. The
  // second request, by `after`, brings the 25 that are wanted.
  const read = async ({ after }: { after?: number }) => (after === 101 ? beyondThread : stretch(61, 101));
  expect(ends(await readFirst(read, 101))).toEqual(['…', 61, 41 + 25, 924, '…']);
  const { asked, read: readPlain } = serverWith(500);
  await readFirst(readPlain, 101);
  // 101 + 25 + 1 is 127. The page reaches 126 and already holds all 25 later messages, so no
  // second request follows.
  expect(asked).toEqual([{ before: 127 }]);
});

test('a message that changed while a page was on its way keeps the change', async () => {
  let loaded = stretch(1, 50, 50);
  const read = async () => {
    // The page is copied before the edit and the new message, so it brings the old text of 50 and
    // no 51. Without the comparison of the stretch before and after the request, the old text
    // would win.
    const page = structuredClone(loaded);
    loaded = withMessage(withMessage(loaded, message(50, 'Edited')), message(51, 'New'));
    return page;
  };
  const renewed = await readAgain(read, () => loaded, false);
  expect(renewed.messages.slice(-2).map(({ text }) => text)).toEqual(['Edited', 'New']);
});

test('a conversation that was left keeps its newest page', () => {
  // Dropping 1 to 250 must also set `hasMore`, otherwise nobody could load them again.
  expect(ends(shortened(stretch(1, 300, 300)))).toEqual(['…', 251, 50, 300, false]);
});
