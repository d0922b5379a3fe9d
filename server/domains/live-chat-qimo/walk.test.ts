/*
 * Checks the two functions that move a visitor through the steps, without database or engine. One
 * small tree has a step of each kind, and the expected turns show what is said, where the walk
 * halts and what was collected.
 */
import { expect, test } from 'vitest';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';
import { answerStep, walkFrom } from './walk.ts';

const flow: LiveChatFlow = {
  version: 1,
  root: 'welcomes',
  nodes: [
    { id: 'welcomes', kind: 'say', text: 'Hello.', next: 'asksking' },
    {
      id: 'asksking',
      kind: 'ask',
      text: 'What is it about?',
      choices: [
        { label: 'Repairs', next: 'takesnum' },
        { label: 'Nothing', next: null },
      ],
    },
    {
      id: 'takesnum',
      kind: 'collect',
      text: 'Your phone number?',
      field: 'phone',
      label: 'Phone',
      next: 'endshere',
    },
    { id: 'endshere', kind: 'end', text: 'We will call.', outcome: 'person' },
  ],
};

test('it says everything up to the next question, and goes where the answers lead', () => {
  const asks = { text: 'What is it about?', choices: ['Repairs', 'Nothing'] };
  expect(walkFrom(flow, flow.root)).toEqual({
    says: [{ text: 'Hello.', choices: [] }, asks],
    at: 'asksking',
  });
  // Neither blanks nor capitals matter when a choice is compared.
  expect(answerStep(flow, 'asksking', ' repairs ')).toEqual({
    says: [{ text: 'Your phone number?', choices: [] }],
    at: 'takesnum',
  });
  // The end step is said in the same turn, so no step awaits an answer.
  expect(answerStep(flow, 'takesnum', ' 030 1234 ')).toEqual({
    says: [{ text: 'We will call.', choices: [] }],
    at: null,
    outcome: 'person',
    detail: { id: 'takesnum', field: 'phone', label: 'Phone', value: '030 1234' },
  });
  expect(answerStep(flow, 'asksking', 'Nothing')).toEqual({ says: [], at: null });
  // Undefined, unlike an empty turn, makes talk.ts ask the engine.
  expect(answerStep(flow, 'asksking', 'Do you sell taps?')).toBeUndefined();
  expect(answerStep(flow, 'takesnum', ' ')).toBeUndefined();
});

test('words that lead back to themselves come to an end', () => {
  const circle: LiveChatFlow = {
    version: 1,
    root: 'aaaaaaaa',
    nodes: [{ id: 'aaaaaaaa', kind: 'say', text: 'Again.', next: 'aaaaaaaa' }],
  };
  // With one step the loop stops after two sayings.
  expect(walkFrom(circle, 'aaaaaaaa').at).toBeNull();
});
