/*
 * Checks the poll rules as plain functions, with no rendering and no requests: how typed text is
 * split, when a poll may be sent, and what a press does to votes, voters and shares.
 */
import { expect, test } from 'vitest';
import type { Poll } from '#shared/records/polls.ts';
import { isPollReady, parsePollText } from './poll-text.ts';
import { chosenAfter, shareOf, withVote } from './vote.ts';

// Without a question mark the whole text is the question. Fewer than two answers are filled up
// with blank fields, and twelve are cut to ten.
test.each([
  ['Lunch where? Pizza, Sushi | Tacos', 'Lunch where?', ['Pizza', 'Sushi', 'Tacos']],
  ['الغداء؟ أرز، حساء', 'الغداء؟', ['أرز', 'حساء']],
  [' Lunch ', 'Lunch', ['', '']],
  ['Best? A', 'Best?', ['A', '']],
  ['Which? 1,2,3,4,5,6,7,8,9,10,11,12', 'Which?', ['1', '2', '3', '4', '5', '6', '7', '8', '9', '10']],
])('/poll %s', (text, question, options) => {
  expect(parsePollText(text)).toEqual({ question, options });
});

test('a poll needs a question and two answers that differ', () => {
  const ready = (question: string, ...options: string[]) => isPollReady({ question, options });
  expect(ready('Tea?', 'Yes', '', 'No')).toBe(true);
  // "Yes" and "yes" count as the same answer, a blank is no question, and 301 letters are too
  // many.
  expect([ready('Tea?', 'Yes', 'yes'), ready(' ', 'Yes', 'No'), ready('a'.repeat(301), 'Yes', 'No')]).toEqual(
    [false, false, false],
  );
});

test('a press changes the own vote and the shares of those who voted', () => {
  const option = (id: number, votes: number) => ({ id, text: `${id}`, votes, mine: false, voters: [] });
  const poll: Poll = {
    revision: 0,
    question: 'Lunch?',
    options: [option(0, 2), option(1, 2), option(2, 1)],
    people: 2,
    multiple: true,
    anonymous: false,
    closed: false,
    can: { vote: true, close: false },
  };
  // Goes the same way as a press on the card: chosenAfter first, then withVote.
  const press = (before: Poll, id: number) => {
    const pressed = before.options[id];
    return pressed ? withVote(before, chosenAfter(before, pressed), 'Ann') : before;
  };
  const voted = press(poll, 0);
  // Ann is the third person, so 3, 2 and 1 votes are divided by 3.
  expect(voted.options.map((one) => shareOf(one, voted.people))).toEqual([100, 67, 33]);
  expect(voted.options[0]?.voters).toEqual([{ name: 'Ann' }]);
  expect(press(press(voted, 1), 0)).toMatchObject({ people: 3, options: [{ votes: 2 }, { votes: 3 }, {}] });
  // Taking back the only vote also takes the person out of the count.
  expect(press(voted, 0)).toEqual(poll);
  const single = { ...voted, multiple: false };
  // With one answer allowed, the vote moves: the first goes from 3 to 2, the last from 1 to 2.
  expect(press(single, 2).options.map(({ votes }) => votes)).toEqual([2, 2, 2]);
});
