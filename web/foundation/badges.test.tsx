/*
 * Checks which words the status badge shows for a mix of status, flags and waiting text, and what
 * a mail error's code is told as. The badge is really rendered, but only its text is compared, so
 * a wrong tone would pass here.
 */
import { render } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { expect, test } from 'vitest';
import { StatusBadge } from './badges.tsx';
import { mailErrorText } from './mail-errors.ts';

const onYou = { text: 'Waiting on you', onYou: true };

// The rows pin down which input wins: spam beats `automatic`, `automatic` beats a waiting text,
// and that text beats the status. With `waiting: null` the status decides again.
test.each<[ComponentProps<typeof StatusBadge>, string]>([
  [{ status: 'needs_reply' }, 'Needs reply'],
  [{ status: 'waiting' }, 'Waiting on customer'],
  [{ status: 'waiting', internal: true }, 'Waiting on team member'],
  [{ status: 'done', internal: true, waiting: null }, 'Done'],
  [{ status: 'needs_reply', internal: true, waiting: onYou }, 'Waiting on you'],
  [{ status: 'waiting', automatic: true, waiting: onYou }, 'Automatic'],
  [{ status: 'spam', automatic: true }, 'Spam'],
])('%j reads %s', (ticket, words) => {
  expect(render(<StatusBadge {...ticket} />).container.textContent).toBe(words);
});

test('a mail error that this page does not know is told as one', () => {
  expect(mailErrorText('too_big')).toBe('The email is too big for this mailbox.');
  // Every plain object inherits a member of this name, so a bare lookup in a table of texts would
  // find a function instead of nothing.
  expect(mailErrorText('constructor')).toBe('Something went wrong with the mail server.');
});
