/*
 * Checks the functions that reshape a chat tree, on plain objects and without drawing the editor.
 * The trees are written out by hand, apart from the steps that `addStep` makes. Most expectations
 * compare content; one compares identity, since untouched steps must stay the same objects.
 */
import { expect, test } from 'vitest';
import { checkChatFlow, type LiveChatFlow, type LiveChatStep } from '#shared/vocabulary/chat-flow.ts';
import {
  addStep,
  changeFlowStepKind,
  emptyLiveChatFlow,
  putStep,
  refillFlow,
  removeStep,
  trimmedFlow,
} from './flow-changes.ts';

const say = (id: string, next: string | null = null): LiveChatStep => ({ id, kind: 'say', text: id, next });
/**
 * Both choices lead to the same step, so removing that step has to clear two links within one
 * question.
 */
const asks: LiveChatStep = {
  id: 'aaaaaaaa',
  kind: 'ask',
  text: 'What is it about?',
  choices: [
    { label: 'Repairs', next: 'bbbbbbbb' },
    { label: 'New work', next: 'bbbbbbbb' },
  ],
};

test('the first step begins the chat, and removing the last one leaves a sound empty tree', () => {
  const one = addStep(emptyLiveChatFlow);
  expect(one.root).toBe(one.nodes[0]?.id);
  const none = removeStep(one, one.root ?? '');
  expect(none).toEqual(emptyLiveChatFlow);
  expect(checkChatFlow(none)).toEqual({});
});

test('what led to a removed step stops there, and the next one begins the chat', () => {
  const flow: LiveChatFlow = {
    version: 1,
    root: 'bbbbbbbb',
    nodes: [asks, say('bbbbbbbb'), say('cccccccc', 'bbbbbbbb'), say('dddddddd', 'cccccccc')],
  };
  const { root, nodes } = removeStep(flow, 'bbbbbbbb');
  expect(root).toBe('aaaaaaaa');
  expect(nodes).toEqual([
    {
      ...asks,
      choices: [
        { label: 'Repairs', next: null },
        { label: 'New work', next: null },
      ],
    },
    say('cccccccc'),
    say('dddddddd', 'cccccccc'),
  ]);
  // The removed step stood at 1, so the last one moved from 3 to 2. It led elsewhere and must be
  // the very same object, not a copy.
  expect(nodes[2]).toBe(flow.nodes[3]);
});

test('a step of another kind keeps its words', () => {
  expect(changeFlowStepKind(asks, 'collect')).toEqual({
    id: asks.id,
    kind: 'collect',
    text: asks.text,
    field: 'phone',
    label: '',
    next: null,
  });
});

test('an answer takes the place of what was sent, not of what was typed since', () => {
  const sent: LiveChatFlow = {
    version: 1,
    root: 'aaaaaaaa',
    nodes: [{ ...say('aaaaaaaa'), text: ' Hello ' }, say('bbbbbbbb')],
  };
  const saved = trimmedFlow(sent);
  const typed = { ...say('bbbbbbbb'), text: 'How can we help? ' };
  // Since sending, the second step was retyped and a third added. So the first takes the trimmed
  // answer, the second keeps its trailing space, and the third stays empty.
  const now = addStep(putStep(sent, 1, typed));
  const { nodes } = refillFlow(now, sent, saved);
  expect(nodes.map(({ text }) => text)).toEqual(['Hello', 'How can we help? ', '']);
});
