/*
 * Drives openVisitorChat through lost connections, refusals and an ended chat, with fetch replaced
 * by scripted answers. The script has to stand before open, because load already asks for the
 * page; then a test writes and lets fake time pass. The list that serverWith returns keeps growing
 * with the requests, so their order can be checked beside the store.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openVisitorChat } from './visitor-chat.ts';

type Answer = { status?: number; body?: unknown } | 'none' | 'never' | 'echo';

const salt = 'salt&';
/**
 * The challenge is the hash of `salt&3`, and 3 lies below maxnumber 5, so a search has few numbers
 * to try.
 */
const puzzle = {
  challenge: bytesToHex(sha256(new TextEncoder().encode(`${salt}3`))),
  salt,
  signature: 's',
  maxnumber: 5,
};
const design = { window: { quickStarts: [] } };
const refuse = (status: number, path: string) => ({
  status,
  body: { error: { message: 'No.', details: [{ path }] } },
});

/** What the server answers to each kind of request, one after the other; the last answer stays. */
function serverWith(answers: Record<string, Answer[]>): string[] {
  const asked: string[] = [];
  // `messages` has no entry here and would count as a page request, so a test that sends later
  // words has to give one.
  const all: Record<string, Answer[]> = {
    page: [{ body: { design, askEmail: 'optional' } }],
    puzzle: [{ body: puzzle }],
    chats: [{ body: { token: 'key', messages: [] } }],
    chat: ['never'],
    files: ['never'],
    ...answers,
  };
  vi.stubGlobal('fetch', (url: string, { body }: RequestInit) => {
    const last = url.split('?')[0]?.split('/').at(-1) ?? '';
    // The page's address ends in the widget name, so no widget here may be called like one of the
    // kinds.
    const kind = last in all ? last : 'page';
    if (kind !== 'page' && kind !== 'chat') asked.push(kind);
    const given = all[kind] ?? [];
    const answer = given.length > 1 ? given.shift() : given[0];
    if (answer === 'never' || answer === undefined) return new Promise(() => {});
    if (answer === 'echo') {
      const sent = JSON.parse(body as string) as { text: string; clientKey: string };
      const message = { ...sent, id: sent.clientKey, from: 'visitor', at: '', files: [] };
      return Promise.resolve(new Response(JSON.stringify({ message })));
    }
    if (answer === 'none') return Promise.reject(new TypeError('No network'));
    return Promise.resolve(new Response(JSON.stringify(answer.body), { status: answer.status ?? 200 }));
  });
  return asked;
}

const photo = new File(['x'], 'boiler.png', { type: 'image/png' });

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Nothing here clears the storage between tests, so each takes its own widget name and finds no
 * draft or token of another.
 */
async function open(widget: string) {
  const chat = openVisitorChat(widget, undefined);
  await chat.load();
  return chat;
}
const pass = () => vi.advanceTimersByTimeAsync(20_000);

test('the first words go as soon as the line is there again', async () => {
  const asked = serverWith({ puzzle: ['none', 'none', { body: puzzle }] });
  const chat = await open('line');
  chat.say('Hello');
  await pass();
  expect(asked).toEqual(['puzzle', 'puzzle', 'puzzle', 'chats']);
  expect(chat.store.get()).toMatchObject({ phase: 'chat', unsent: [] });
});

test('words wait for no photo, and a photo for the first words', async () => {
  const asked = serverWith({ messages: ['echo'] });
  const chat = await open('photo');
  chat.say('Hello');
  chat.sendFiles([photo]);
  chat.say('And this');
  await pass();
  // The photo waits while there is no token. Once `chats` brings one, send calls deliver before
  // the loop for words goes on, so `files` comes before `messages`.
  expect(asked.slice(1)).toEqual(['chats', 'files', 'messages']);
  // The `chats` answer holds no messages, so Hello leaves unsent without showing up here.
  expect(chat.store.get().messages.map(({ text }) => text)).toEqual(['And this']);
});

test('what the server refuses before the chat has begun comes back, all of it and in its order', async () => {
  // A 422 is final and there is no token yet, so backToStart gives the words back. The photo stays
  // in unsent and goes after the second `chats`.
  const asked = serverWith({ chats: [refuse(422, 'email'), { body: { token: 'key', messages: [] } }] });
  const chat = await open('refused');
  chat.say('Hello');
  chat.sendFiles([photo]);
  chat.say('Anybody there?');
  await pass();
  const { phase, text, refused } = chat.store.get();
  expect({ phase, text, refused }).toEqual({
    phase: 'start',
    text: 'Hello\nAnybody there?',
    refused: { path: 'email', message: 'No.' },
  });
  chat.say(text);
  await pass();
  // Another puzzle: the first one would lead to the words that it came with.
  expect(asked).toEqual(['puzzle', 'chats', 'puzzle', 'chats', 'files']);
});

test('a chat that ended gives back what had not arrived, and leaves the next one alone', async () => {
  localStorage.setItem('halvovarno-lc:ended', 'old');
  serverWith({ messages: [refuse(404, '')] });
  const chat = await open('ended');
  // The open chat still holds `old`. end removes the stored token only if it equals its own, so
  // `next` has to survive.
  localStorage.setItem('halvovarno-lc:ended', 'next');
  chat.say('Still there?');
  await pass();
  expect(chat.store.get()).toMatchObject({ phase: 'ended', text: 'Still there?', unsent: [] });
  expect(localStorage.getItem('halvovarno-lc:ended')).toBe('next');
});
