/*
 * Checks the wording of the start page by tables of examples: news with its line, snippet and
 * teller, then the person's own actions, then waiting times. The fixtures hold little more than
 * the wording needs, and `lineOf` turns a line into plain text so that the bold pieces can be
 * compared too.
 */
import { expect, test } from 'vitest';
import type { NotificationLine } from '#shared/records/notifications.ts';
import { myDayActionText, waitedText } from './day-words.ts';
import { newsWords, teller } from './news-words.ts';

/**
 * Sets the fields that may be missing to null; the item is spread last, so what a case names wins.
 * The cast lets cases leave out the rest.
 */
const news = (item: object) =>
  ({
    actor: null,
    ticket: null,
    conversation: null,
    message: null,
    threadId: null,
    ...item,
  }) as NotificationLine;
/**
 * Serves as the actor of the news and, in the second table, as the person whose day it is.
 */
const ann = { membershipId: 'ann', name: 'Ann' };
const ticket = { id: 't', number: 7, subject: 'No heat', product: null };
const general = { id: 'c', kind: 'channel', title: 'general' };
const said = { id: 'm', kind: 'text', text: 'Hi' };

/** As it reads, with stars around what is bold. */
const lineOf = (item: NotificationLine) =>
  newsWords(item)
    .line.map((piece) => (typeof piece === 'string' ? piece : `*${piece.bold}*`))
    .join(' ');

// Each case gives the item, its line, its snippet and the teller's name. A "?" is the name where
// no one can be named, even if the line itself says "A sorting rule" or "Someone".
test.each([
  [{ kind: 'assigned', ticket }, '*A sorting rule* assigned you *ticket #7*', 'No heat', '?'],
  [
    { kind: 'assigned', ticket, givenBy: 'halvo_qimo' },
    '*Halvo Qimo* assigned you *ticket #7*',
    'No heat',
    'Halvo Qimo',
  ],
  [{ kind: 'reminder', ticket, actor: ann }, '*Reminder* about *ticket #7*', 'No heat', 'Reminder'],
  [{ kind: 'product_report', ticket }, '*New Quillmoor report* in *ticket #7*', 'No heat', 'Quillmoor'],
  // Whatever else it tells of, a ticket comes first.
  [
    { kind: 'mention', ticket, conversation: general, message: said, actor: ann },
    '*Ann* assigned you *ticket #7*',
    'No heat',
    'Ann',
  ],
  [
    {
      kind: 'mailbox_decided',
      mailbox: { name: 'Sales', decision: { approved: false, reason: 'Too many' } },
    },
    '*Sales* was declined: Too many',
    undefined,
    '?',
  ],
  [
    { kind: 'mention', conversation: general, message: said, actor: ann },
    '*Ann* mentioned you in *#general*',
    'Hi',
    'Ann',
  ],
  [
    { kind: 'approval', conversation: general, message: { ...said, text: '', gif: {} } },
    '*Approval needed:* Someone asked you to decide in *#general*',
    'GIF',
    '?',
  ],
  [
    { kind: 'mention', conversation: general, message: { ...said, hasTasks: true }, actor: ann },
    '*Ann* gave you tasks from a meeting in *#general*',
    'Tick them off in My tasks or in the conversation.',
    'Ann',
  ],
])('%j reads %s', (item, line, snippet, name) => {
  const told = news(item);
  expect([lineOf(told), newsWords(told).snippet, teller(told).name]).toEqual([line, snippet, name]);
});

test.each([
  [{ kind: 'assigned', to: null, status: null }, 'Gave it to nobody'],
  [{ kind: 'assigned', to: ann, status: null }, 'Took it'],
  [{ kind: 'assigned', to: { membershipId: 'ben', name: 'Ben' }, status: null }, 'Gave it to Ben'],
  [{ kind: 'status', to: null, status: 'waiting' }, 'Set to Waiting'],
  [{ kind: 'status', to: null, status: 'done' }, 'Marked Done'],
  [{ kind: 'priority', to: null, status: null }, 'Changed it'],
] as const)('what Ann did, %j, is called “%s”', (action, text) => {
  // The ticket and the empty time only complete the record: the wording reads neither. "ann" is
  // the reader, hence "Took it" for what was given to her.
  expect(myDayActionText({ ticket, at: '', ...action }, 'ann')).toBe(text);
});

// The wait starts at time zero and `now` is passed in, so the seconds are the whole wait: 300
// become 300,000 ms, which is 5 minutes. The first case tests the lowest value, the last one the
// step from hours to days, with 72 hours as 3 days.
test.each([
  [10, '1 min'],
  [300, '5 min'],
  [7200, '2 h'],
  [86_400 * 3, '3 days'],
])('after %i s somebody has waited %s', (seconds, text) => {
  expect(waitedText(new Date(0).toISOString(), seconds * 1000)).toBe(text);
});
