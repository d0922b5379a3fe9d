/*
 * Puts sample bodies through the message, channel, reaction, draft and list rules with
 * `applyRule`. Most cases compare the whole result: the cleaned value, or the failures with path
 * and message. A new default or a reworded failure in a rule therefore breaks a case here. The
 * message rule gets its cards from outside, so it is built here with two of them.
 */
import { describe, expect, test } from 'vitest';
import type { z } from 'zod';
import * as chat from './chat.ts';
import { newChannelRule } from './conversations.ts';
import { applyRule } from './form.ts';
import { pollMessageRule } from './polls.ts';
import { sharedTicketRule } from './tickets.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
const clientKey = 'a1b2c3d4';
const poll = { question: ' Lunch? ', options: ['Yes', 'No'] };
const gif = { id: 'g1', url: 'https://static3.klipy.com/a.gif', width: 10, height: 10 };
/**
 * The keys are the body fields that pick a card's rule; a body with neither is checked as a text
 * message. That is why the ticket below gets no `fileIds` or `access` defaults, although it has a
 * text.
 */
const newMessageRule = chat.newMessageRule(
  () =>
    new Map<string, z.ZodType<chat.NewCard>>([
      ['ticketId', sharedTicketRule],
      ['poll', pollMessageRule],
    ]),
);
/**
 * Expected back exactly as written, with its offset and not turned into UTC.
 */
const sendAt = '2027-01-01T09:00:00+05:30';

describe('chat rules', () => {
  test.each<[string, z.ZodType, unknown, unknown]>([
    [
      'a text message',
      newMessageRule,
      { text: ' Hi ', clientKey },
      { text: 'Hi', mentions: [], fileIds: [], access: [], clientKey },
    ],
    [
      'a shared ticket, although it has a text',
      newMessageRule,
      { ticketId: id, text: 'Look', clientKey },
      { ticketId: id, text: 'Look', mentions: [], clientKey },
    ],
    [
      'a poll',
      newMessageRule,
      { poll, clientKey },
      { poll: { question: 'Lunch?', options: ['Yes', 'No'], multiple: false, anonymous: false }, clientKey },
    ],
    ['the slug of a channel', newChannelRule, { name: 'Café Menu!' }, { name: 'cafe-menu', private: false }],
    ['a draft as typed', chat.messageDraftRule, { text: ' a ' }, { text: ' a ', parentId: null }],
    ['a flag', chat.reactionRule, { emoji: '🇨🇭' }, { emoji: '🇨🇭' }],
    ['a joined family', chat.reactionRule, { emoji: '👨‍👩‍👧' }, { emoji: '👨‍👩‍👧' }],
    ['only a new time', chat.scheduledMessageChangesRule, { sendAt }, { sendAt }],
    ['a first page', chat.messageListQuery, {}, { limit: 50 }],
  ])('keeps %s', (_, rule, value, cleaned) => {
    expect(applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
  });

  // Each case expects exactly one failure. Its path is joined with dots, and is empty when the
  // check is on the whole object. The keycap has only permitted characters but no picture among
  // them; the flame with a word has a picture, but its letters are not permitted.
  test.each<[string, z.ZodType, unknown, string, string]>([
    [
      'an empty message',
      newMessageRule,
      { text: '  ', clientKey },
      'text',
      'Write a message or attach a file.',
    ],
    [
      'a poll with one answer',
      newMessageRule,
      { poll: { ...poll, options: ['Yes'] }, clientKey },
      'poll.options',
      'Give at least two answers.',
    ],
    [
      'a poll that repeats an answer',
      newMessageRule,
      { poll: { ...poll, options: ['Yes', 'YES'] }, clientKey },
      'poll.options',
      'Each answer only once.',
    ],
    [
      'a name of signs',
      newChannelRule,
      { name: '?!' },
      'name',
      'Use lower-case letters, numbers and dashes (up to 40).',
    ],
    ['a keycap', chat.reactionRule, { emoji: '1\uFE0F\u20E3' }, 'emoji', 'Choose one emoji.'],
    ['an emoji and a word', chat.reactionRule, { emoji: '🔥ok' }, 'emoji', 'Choose one emoji.'],
    ['no change', chat.scheduledMessageChangesRule, {}, '', 'Nothing to change.'],
    [
      'both ends of a list',
      chat.messageListQuery,
      { before: '10', after: '5' },
      '',
      'Ask for messages before or after a point, not both.',
    ],
  ])('refuses %s', (_, rule, value, path, message) => {
    expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
  });

  // Text and `fileIds` fall back to empty here, so each of these fields must count as content by
  // itself.
  test.each([{ linkIds: [id] }, { gif }, { crmCard: 'token' }])('sends %o without a text', (content) => {
    expect(applyRule(newMessageRule, { ...content, clientKey }).ok).toBe(true);
  });
});
