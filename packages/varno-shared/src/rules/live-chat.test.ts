/*
 * Runs sample values through `applyRule` with the live chat rules, in two tables. The first
 * expects success and compares the cleaned value. The second expects refusal and compares the
 * failures, turned into an object of messages by path. The samples at the top pass as they stand,
 * so a refused row that spreads one of them fails only through what it changes.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import * as liveChat from './live-chat.ts';
import { startVisitorChatRule, visitorNewsQuery } from './live-chat-visitors.ts';

/**
 * The capitals in the colour and the blank in `words` are there to be cleaned: the first row
 * expects `#1f3a5f` and an empty text. Empty words suit a round bubble, so changing only the shape
 * to `pill` is enough for a refusal.
 */
const bubble = {
  color: '#1F3A5F',
  icon: 'chat',
  shape: 'round',
  words: ' ',
  side: 'left',
  sideOffset: 0,
  bottomOffset: 120,
  hideOnPhones: false,
};
/**
 * Already in its cleaned form, so it comes out as it went in.
 */
const chatWindow = {
  accent: '#1f3a5f',
  theme: 'auto',
  corners: 'soft',
  size: 'tall',
  font: 'system',
  header: 'none',
  showRepNames: true,
  quickStarts: [],
};
/**
 * No choices and a null link suit the kind `short`. Rows change the kind, the choices or the link
 * to break one or two of the rules between fields.
 */
const question = {
  id: 'question',
  kind: 'short',
  label: 'Your plan?',
  hint: null,
  required: false,
  choices: [],
  choiceStyle: 'buttons',
  link: null,
};
/**
 * The blank body becomes an empty text, which a price row may have. Turned into a `qa` row, the
 * same sample breaks two rules: it has a price and lacks an answer.
 */
const price = { kind: 'price', title: 'Cut', body: '  ', price: '$40' };
const say = (id: string, text: string) => ({ kind: 'say', id, text, next: null });

test.each<[string, z.ZodType, unknown, unknown]>([
  [
    'a round bubble without words',
    liveChat.liveChatDesignSchema,
    { bubble, window: chatWindow },
    { bubble: { ...bubble, color: '#1f3a5f', words: '' }, window: chatWindow },
  ],
  ['a country', liveChat.liveChatUpdateSchema, { allowedCountries: [' de'] }, { allowedCountries: ['DE'] }],
  ['a price without a note', liveChat.knowledgeItemSchema, price, { ...price, body: '' }],
  [
    'a visitor without an address',
    startVisitorChatRule,
    { name: ' ', email: '', text: ' Hi ' },
    { text: 'Hi' },
  ],
  [
    'the answers of a visitor',
    startVisitorChatRule,
    { email: 'Ann@Example.com', text: 'Hi', answers: { question: true } },
    { email: 'ann@example.com', text: 'Hi', answers: { question: true } },
  ],
  ['a first look for news', visitorNewsQuery, {}, { wait: 0 }],
])('keeps %s', (_, rule, value, cleaned) => {
  // `toEqual` treats a key that holds undefined like a missing one, so a blank name and e-mail
  // need not stand in the expected value.
  expect(applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
});

test.each<[string, z.ZodType, unknown, Record<string, unknown>]>([
  [
    'a pill without words',
    liveChat.liveChatDesignSchema,
    { bubble: { ...bubble, shape: 'pill' }, window: chatWindow },
    { 'bubble.words': 'A pill bubble needs words on it.' },
  ],
  [
    'a short colour',
    liveChat.liveChatDesignSchema,
    { bubble, window: { ...chatWindow, accent: '#fff' } },
    { 'window.accent': 'A colour like #1f3a5f' },
  ],
  [
    'a choice twice',
    liveChat.preChatQuestionSchema,
    { ...question, kind: 'choice', choices: ['Yes', 'yes '] },
    { choices: 'Each choice once.' },
  ],
  [
    'choices and a link where neither belongs',
    liveChat.preChatQuestionSchema,
    { ...question, choices: ['Yes'], link: 'https://example.com' },
    { choices: 'Only a pick-one question has choices.', link: 'Only a tick box has a link.' },
  ],
  [
    'an open link',
    liveChat.preChatQuestionSchema,
    { ...question, kind: 'checkbox', link: 'http://example.com' },
    { link: 'An https address' },
  ],
  [
    'a question twice',
    liveChat.liveChatUpdateSchema,
    { questions: [question, question] },
    { questions: 'Each question id once.' },
  ],
  [
    'steps by their place',
    liveChat.liveChatFlowSchema,
    { version: 1, root: null, nodes: [say('aaaaaaaa', 'Hi'), say('bbbbbbbb', ' ')] },
    { root: 'Choose where the chat starts.', 'nodes.1': 'Words of 1 to 500 characters.' },
  ],
  [
    'too many steps',
    liveChat.liveChatFlowSchema,
    {
      version: 1,
      root: 'step1000',
      nodes: Array.from({ length: 61 }, (_, n) => say(`step${1000 + n}`, 'Hi')),
    },
    { nodes: 'At most 60 steps.' },
  ],
  [
    'a question without answer',
    liveChat.knowledgeItemSchema,
    { ...price, kind: 'qa' },
    { price: 'Only a price row has a price.', body: 'Write the answer.' },
  ],
  [
    'a visitor with half an address',
    startVisitorChatRule,
    { email: 'ann', text: 'Hi' },
    { email: expect.any(String) },
  ],
])('refuses %s', (_, rule, value, problems) => {
  const result = applyRule(rule, value);
  // A value that was wrongly accepted gives an empty list here, which then differs from the
  // expected problems. Of two failures with the same path, `Object.fromEntries` keeps the later
  // message.
  const failures = result.ok ? [] : result.failures.map(({ path, message }) => [path, message]);
  expect(Object.fromEntries(failures)).toEqual(problems);
});
