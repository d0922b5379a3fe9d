/*
 * Checks what a reader sees in a row by its plain text. Each case changes a few fields of a
 * ready-made message, draws the whole `MessageRow` and compares the text of its list item.
 */
import { expect, test } from 'vitest';
import type { JoinedNote } from '#shared/records/chat.ts';
import { conversationWith, messageWith, renderInChat } from '../testing.tsx';
import { MessageRow } from './message-row.tsx';

type Given = Parameters<typeof messageWith>[0];

/**
 * Asks for exactly one list item, so a message that drew a second one would fail here.
 */
const textOf = (message: Given, isCompact = false) =>
  renderInChat(
    <ol>
      <MessageRow message={messageWith(message)} conversation={conversationWith()} isCompact={isCompact} />
    </ol>,
  ).getByRole('listitem').textContent;

const email = { from: 'helen@example.com', fromName: '', subject: 'Cold' };
/**
 * Twelve lines are still shown whole and thirteen are folded; the two e-mail cases stand on either
 * side of that limit.
 */
const lines = (count: number) => Array(count).fill('It is cold.').join('\n');
const quote = {
  id: 'm0',
  seq: 1,
  author: 'Eve',
  membershipId: 'eve',
  snippet: 'Who?',
  kind: 'text' as const,
};

// Each case gives its name, the message, a text that must appear and one that must not.
test.each<[string, Given, string, string]>([
  ['a deleted message', { deleted: true, quote, text: '' }, 'Message deleted', 'Who?'],
  ['the names of its links', { linkNote: true, text: 'film.mov' }, 'Ben', 'film.mov'],
  [
    'an e-mail without a name',
    { kind: 'email', author: null, email, text: lines(12) },
    'helen@example.com',
    'Show the',
  ],
  [
    'a long e-mail',
    { kind: 'email', author: null, email, text: lines(13) },
    'Show the whole email',
    'Show less',
  ],
  ['somebody who has left', { author: null }, 'Former member', 'Ben'],
  ['a quote', { quote }, 'EveWho?', 'deleted'],
])('a row shows %s', (_what, message, shown, hidden) => {
  const text = textOf(message);
  expect(text).toContain(shown);
  expect(text).not.toContain(hidden);
});

test('without a head a message still says that it is urgent', () => {
  // The exact text also proves that no name and no time are drawn.
  expect(textOf({ urgent: true }, true)).toBe('UrgentThe kettle is on.');
});

/**
 * The reader is `ann`, so she is told of as “You”.
 */
const [ann, ben, eve] = ['ann', 'ben', 'eve'].map((id) => ({ membershipId: id, name: id })) as [
  JoinedNote['people'][0],
  JoinedNote['people'][0],
  JoinedNote['people'][0],
];
test.each<[string, Partial<JoinedNote>]>([
  ['You added ben and eve', { people: [ben, eve], by: ann }],
  ['ben added you', { people: [ann], by: ben }],
  ['You and ben joined #tea', { people: [ann, ben] }],
  ['Eve joined the team', { people: [eve], kind: 'team' }],
])('%s', (text, note) => {
  // `note` is spread last, so each case overrides only the defaults it names.
  const joined = { kind: 'channel' as const, people: [], by: null, canSayHi: false, saidHi: false, ...note };
  expect(textOf({ kind: 'system', joined })).toContain(text);
});
