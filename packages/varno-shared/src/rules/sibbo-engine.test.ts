/*
 * Puts raw objects through applyRule and compares the refusals with what each table row expects.
 * Small builders supply a valid remainder, so a row shows just the part that decides. The last
 * table pins which parts an answer of an older version may carry.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { sibboChatRule } from './sibbo.ts';
import { actionEditRule, proposalRule } from './sibbo-actions.ts';
import { agentReplyRule } from './sibbo-engine.ts';

const id = 'a0000000-0000-4000-8000-000000000001';
/**
 * An accepted input gives an empty list, so reading the first message yields undefined. That is
 * why undefined in a row means "accepted".
 */
const refusals = (result: ReturnType<typeof applyRule>) => (result.ok ? [] : result.failures);

// Compares the whole list, so each question must fail once and no more. The path is dotted and
// names the inner field, even where the question has no focus at all.
test.each([
  [{ ask: 'chat', words: '  ' }, 'words', 'Say something to Sibbo.'],
  [{ ask: 'reply' }, 'focus.ticketId', 'Choose a ticket.'],
  [{ ask: 'dictate', words: 'Call her' }, 'focus.dictate', 'Choose what this becomes.'],
])('what is missing in a question: %j', (question, path, message) => {
  expect(refusals(applyRule(sibboChatRule, question))).toEqual([{ path, message }]);
});

/**
 * What invoices and quotes have in common. A quote row only adds validDays.
 */
const line = (quantity: number, unitPriceMinor = 100) => ({
  clientId: id,
  lines: [{ description: 'Visit', quantity, unitPriceMinor, taxed: true }],
  notes: null,
});
/**
 * A price that is left out arrives as undefined, so the default of 100 in line still applies.
 */
const invoice = (quantity: number, price?: number) => ({
  ...line(quantity, price),
  dueDays: null,
  send: false,
  message: null,
});
const memory = (text: string) => ({ about: { kind: 'me' }, memoryKind: 'fact', text });

// expect.anything() matches whatever is not null or undefined: the row must be refused, but the
// library's own wording is not pinned. 2026 has no 29 February and 2028 has one. The last memory
// is 280 + 9 = 289 characters long, with many @ signs ahead of the one that ends in a domain.
test.each([
  ['ticket.update', { ticketIds: [id], set: {} }, 'nothing to change'],
  ['ticket.update', { ticketIds: [id], set: { assigneeId: null } }, undefined],
  ['crm.contact', { clientId: id, phone: null, email: null }, 'a phone or an email'],
  ['crm.task', { title: 'Call', notes: null, dueOn: '2026-02-29', clientId: null }, 'not a calendar day'],
  ['crm.task', { title: 'Call', notes: null, dueOn: '2028-02-29', clientId: null }, undefined],
  ['crm.invoice', invoice(1.2345), 'at most 3 decimal places'],
  ['crm.invoice', invoice(1.234, -500), undefined],
  ['crm.invoice', invoice(0), expect.anything()],
  ['crm.invoice', invoice(100_000), undefined],
  ['crm.quote', { ...line(1, -500), validDays: null }, expect.anything()],
  ['memory.save', memory('Meets at six @ the pub'), undefined],
  ['memory.save', memory('Write to (eve@stranger.example)'), 'no email address in a memory'],
  ['memory.save', memory(`${'a@'.repeat(140)}b.example`), 'no email address in a memory'],
])('a proposal %s of %j', (kind, payload, message) => {
  // Looks at the first refusal only. toEqual is needed here, as toBe would not accept
  // expect.anything().
  expect(refusals(applyRule(proposalRule, { ref: 'p1', kind, payload }))[0]?.message).toEqual(message);
});

test('an empty change of a card is none', () => {
  expect(refusals(applyRule(actionEditRule, {}))[0]?.message).toBe('nothing to change');
});

/**
 * The extra fields are spread last, so they replace the defaults, such as the empty proposals.
 */
const answer = (version: number, more: object) => ({
  version,
  kind: 'answer',
  mood: 'happy',
  text: '',
  ideas: [],
  numbers: [],
  followUps: [],
  proposals: [],
  sources: [],
  cards: [],
  engine: { provider: 'x', model: 'y', demo: false },
  product: 'z',
  ...more,
});
const board = (part: object) => ({
  proposals: [{ ref: 'p1', kind: 'board.make', payload: { title: 'Week', parts: [part] } }],
});
const nickname = {
  proposals: [{ ref: 'p1', kind: 'team.nickname', payload: { who: { kind: 'me' }, nickname: 'MD' } }],
};
/**
 * Has no day key, which keeps it a version 7 part. Rows add the key to make it a version 8 part.
 */
const calendar = { kind: 'calendar', heading: null };

// Being present is what counts, not the content: an empty noticed list is refused in version 3,
// and a day of null in version 7. Each limit is tried on the version just below it, and most of
// them on the version that allows the part as well.
test.each([
  [3, { noticed: [] }, 'a version 2 or 3 answer never carries a version 4 part'],
  [4, { noticed: [] }, undefined],
  [4, nickname, 'an answer before version 5 never carries a version 5 part'],
  [6, board(calendar), 'an answer before version 7 never carries a version 7 part'],
  [7, board(calendar), undefined],
  [7, board({ ...calendar, day: null }), 'an answer before version 8 never carries a version 8 part'],
  [8, board({ ...calendar, day: '2026-12-01' }), undefined],
])('version %i with %j', (version, more, message) => {
  expect(refusals(applyRule(agentReplyRule, answer(version, more)))[0]?.message).toBe(message);
});
