/*
 * Checks, row by row, which fields changesOf sends for given rights and typed values. Each row
 * lays its own values over the typed ones and compares the result with the exact object expected,
 * so a field sent needlessly fails too.
 */
import { expect, test } from 'vitest';
import { conversationWith } from '../testing.tsx';
import { changesOf } from './channel-edit-dialog.tsx';

const typed = { name: 'tea', description: 'Biscuits too', announceJoins: true, private: false };
const managed = { description: 'Biscuits too', announceJoins: true };
/**
 * The second row may manage the channel, so these have to equal what the conversation starts with;
 * otherwise they would be sent beside the name.
 */
const untouched = { description: '', announceJoins: false };

test.each([
  ['who made it, and not its name', { manage: true }, { name: 'Coffee', private: true }, managed],
  ['a name alone', { manage: true, rename: true }, { name: 'Coffee', ...untouched }, { name: 'coffee' }],
  ['a name that comes to the same', { rename: true }, { name: 'Tea!' }, {}],
  ['a new name, in its own form', { rename: true }, { name: 'Green Tea' }, { name: 'green-tea' }],
  ['who can find it', { rename: true }, { private: true }, { private: true }],
])('a channel’s changes: %s', (_, can, changed, sent) => {
  expect(changesOf(conversationWith({ can }), { ...typed, ...changed })).toEqual(sent);
});
