/*
 * Checks when a question that got no answer returns to its box. What decides is whether the page
 * that sent it still lives, so a new page is played by loading the module afresh while local
 * storage stays.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
  localStorage.clear();
});
/** As a page has it that was just opened. */
const openPage = async () => {
  // The set of questions under way lives in the module. A fresh copy starts with an empty one, so
  // a stored question counts as abandoned.
  vi.resetModules();
  const { createSimpleSession } = await import('./simple-session.ts');
  return () => createSimpleSession('ann at work', null);
};
const question = { ask: 'chat', words: '12 x 40 = 470', shown: '12 x 40 = 470', typed: true } as const;

test('a question is in its box again when its page went before there was an answer', async () => {
  // A request that never settles keeps the question waiting for the whole test.
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const open = await openPage();
  const first = open();
  first.typed.set((now) => ({ ...now, text: question.words }));
  void first.ask(question);
  expect(first.typed.get().text).toBe('');
  // Its sheet was closed and opened again: the answer may still come.
  expect(open().typed.get().text).toBe('');
  expect((await openPage())().typed.get().text).toBe(question.words);
});

test('a refused question goes back into its box, unless somebody writes there', async () => {
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 422 }));
  const session = (await openPage())();
  await session.ask(question);
  expect(session.typed.get()).toEqual({ text: question.words, asked: '' });
  const asking = session.ask(question);
  // Written before the refusal arrives, so the returning question must not overwrite it.
  session.typed.set((now) => ({ ...now, text: 'And then' }));
  await asking;
  expect(session.typed.get().text).toBe('And then');
});
