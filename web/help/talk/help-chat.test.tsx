/*
 * Renders the whole chat around a fake client and works it as a person would: typing, pressing
 * Enter, clicking. `api` supplies answers that a test can override, `show` mounts the chat as a
 * member of the app, and the small helpers find and use the text box. Much of it concerns words
 * that must not get lost or doubled when a request fails, a page goes away or an answer comes
 * late. Stored data is wiped after each test, as drafts would otherwise leak into the next one.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HelpSession, HelpTurn } from '#shared/records/help.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { HelpError } from '#web/visitors/public/help-fetch.ts';
import type { HelpClient } from '../queries.ts';
import { HelpChat } from './help-chat.tsx';

const turn = (id: string, role: HelpTurn['role'], text: string, more: Partial<HelpTurn> = {}): HelpTurn => ({
  id,
  role,
  text,
  route: 'self',
  canAskPerson: false,
  videos: [],
  shots: [],
  articles: [],
  ...more,
});
const session: HelpSession = {
  id: 's',
  state: 'ai',
  turns: [],
  ticketNumber: null,
  didntWork: 0,
  assistant: { name: 'Fenwa' },
};

/** What each request does. Those that a test does not name never come back. */
const api = (answers: Partial<HelpClient>): HelpClient => {
  // A promise that never settles keeps the chat in its waiting state, so a request that a test did
  // not plan cannot change the screen.
  const never = () => new Promise<never>(() => {});
  return {
    mode: 'app',
    info: async () => ({ available: true, open: true, starters: [], assistant: { name: 'Fenwa' } }),
    read: async () => session,
    start: never,
    turn: never,
    didntWork: never,
    askPerson: never,
    end: async () => {},
    article: never,
    videos: never,
    // With a key present, the screen of Halvo Support does not show its notice about a lost key.
    chatToken: () => 'key',
    keepChatToken: () => {},
    ...answers,
  };
};

const show = (client: HelpClient) =>
  render(<HelpChat mode="app" owner="ann" api={client} slug={null} onArticle={() => {}} />);
/**
 * Waits, because the text box appears only once the session has been read.
 */
const box = () => screen.findByRole<HTMLTextAreaElement>('textbox');
const type = (area: HTMLElement, value: string) => fireEvent.change(area, { target: { value } });
const send = (area: HTMLElement) => fireEvent.keyDown(area, { key: 'Enter' });

beforeEach(() => vi.stubGlobal('scrollTo', () => {}));
afterEach(() => {
  act(wipeDevice);
  vi.unstubAllGlobals();
});

test('a question that fails goes again under its key, and what was typed meanwhile stays', async () => {
  const keys: string[] = [];
  // Holds the `reject` of the latest request, so that the test decides when it fails.
  let fail: (error: Error) => void = () => {};
  const turnOnce = (_: string, key: string) => {
    keys.push(key);
    return new Promise<never>((_, reject) => {
      fail = reject;
    });
  };
  show(api({ turn: turnOnce }));
  const area = await box();
  type(area, 'How do I snooze?');
  send(area);
  expect(area.value).toBe('');
  await act(async () => fail(new HelpError(0, 'No connection')));
  expect(screen.getByRole('alert').textContent).toBe('No connection');
  expect(area.value).toBe('How do I snooze?');
  send(area);
  // The key is made by the chat, so its value is unknown here. The comparison demands exactly two
  // requests and the same key in both.
  expect(keys).toEqual([keys[0], keys[0]]);

  // Typed while the second request is still running; its failure then puts the question back above
  // these words, joined by a line break.
  type(area, 'And');
  await act(async () => fail(new HelpError(500, 'Broken')));
  expect(area.value).toBe('How do I snooze?\nAnd');
});

test.each([
  ['on a computer one goes on in the text box', false],
  ['on a phone no keyboard covers it', true],
])('after an answer: %s', async (_, isSmall) => {
  // Answers the same to whatever media query is asked, which is enough to switch between the two
  // layouts.
  vi.stubGlobal('matchMedia', () => ({ matches: isSmall, addEventListener() {}, removeEventListener() {} }));
  const [question, answer] = [turn('q', 'person', 'How?'), turn('a', 'assistant', 'Like this.')];
  show(api({ turn: async () => ({ question, answer }) }));
  const area = await box();
  type(area, 'How?');
  send(area);
  await screen.findByText('Like this.');
  // Read as: focus is in the box on a large screen and is not on a small one.
  expect(document.activeElement === area).toBe(!isSmall);
});

test('a starter that fails stands there again, and not in the text box', async () => {
  const starters = [{ title: 'How do I snooze?', shotId: 's1' }];
  const keys: string[] = [];
  const client = api({
    info: async () => ({ available: true, open: true, starters, assistant: { name: 'Fenwa' } }),
    turn: async (_, key) => {
      keys.push(key);
      throw new HelpError(0, 'No connection');
    },
  });
  show(client);
  const area = await box();
  // Something of one's own in the box shows whether the failed starter is wrongly put there, too.
  type(area, 'And');
  const press = async () => fireEvent.click(await screen.findByRole('button', { name: 'How do I snooze?' }));
  await press();
  await screen.findByText('No connection');
  expect(area.value).toBe('And');
  await press();
  // Pressing the starter again counts as the same question, so it goes out under the key of the
  // first try.
  expect(keys).toEqual([keys[0], keys[0]]);
});

test('a question to a chat that has ended is there for the next one', async () => {
  const client = api({
    // A 404 to a question is taken to mean that the chat is over, not that sending failed.
    turn: async () => Promise.reject(new HelpError(404, 'gone')),
    start: async () => session,
  });
  show(client);
  const area = await box();
  type(area, 'Still there?');
  send(area);
  await screen.findByText('That chat has ended.');
  fireEvent.click(await screen.findByRole('button', { name: 'Start a new chat' }));
  fireEvent.click(await screen.findByRole('button', { name: 'Continue' }));
  // The draft outlives the ended chat and the consent form, and is in the box of the session that
  // `start` returns.
  expect((await box()).value).toBe('Still there?');
});

test('a question whose page went before its answer came is answered on the next page', async () => {
  const asked: string[][] = [];
  const first = show(
    api({
      turn: (...words) => {
        asked.push(words);
        return new Promise<never>(() => {});
      },
    }),
  );
  const area = await box();
  type(area, 'Where are the settings?');
  send(area);
  // The page goes while its request is still open, so the chat never learns whether the question
  // was answered.
  first.unmount();
  const answered = {
    question: turn('1', 'person', 'Where are the settings?'),
    answer: turn('2', 'assistant', 'There.'),
  };
  show(
    api({
      turn: async (...words) => {
        asked.push(words);
        return answered;
      },
    }),
  );
  expect(await screen.findByText('There.')).toBeTruthy();
  // Nothing is typed on the second page: it asks by itself, with the same text and the same key as
  // before.
  expect(asked).toEqual([asked[0], asked[0]]);
});

test('answers that came while the line was down stand before one’s own newer words', async () => {
  const message = (id: string, from: string, text: string) => ({ id, from, text, files: [] });
  const polls: string[] = [];
  // Resolves the latest poll. A test has to wait until the next poll has begun before calling it
  // again, or it would settle the old one a second time.
  let answerPoll: (messages: object[]) => void = () => {};
  // A POST is answered at once with message 3, while other requests count as polls and hang until
  // `answerPoll` is called.
  vi.stubGlobal('fetch', (url: string, { method }: { method: string }) => {
    if (method === 'POST')
      return Promise.resolve(Response.json({ message: message('3', 'visitor', 'Hello?') }));
    polls.push(url);
    return new Promise((resolve) => {
      answerPoll = (messages) => resolve(Response.json({ messages }));
    });
  });
  show(api({ read: async () => ({ ...session, state: 'person', ticketNumber: 7 }) }));
  await waitFor(() => expect(polls).toHaveLength(1));
  await act(async () => answerPoll([message('1', 'visitor', 'It broke')]));
  await waitFor(() => expect(polls).toHaveLength(2));
  const area = await box();
  type(area, 'Hello?');
  send(area);
  expect(await screen.findByText('Hello?')).toBeTruthy();
  // The second poll began after the first message, whatever was sent since.
  expect(polls[1]).toContain('after=1');
  // Message 3 is already on screen from the POST. It comes again here with message 2 before it,
  // and must be shown once, in the order of the server.
  await act(async () => answerPoll([message('2', 'person', 'On it'), message('3', 'visitor', 'Hello?')]));
  const log = within(screen.getByRole('log')).getAllByText(/It broke|On it|Hello\?/);
  expect(log.map(({ textContent }) => textContent)).toEqual(['It broke', 'On it', 'Hello?']);
});

test('whoever looks at the tutorials first finds the form as they left it', async () => {
  const video = {
    id: 't01',
    title: 'A look around',
    seconds: 60,
    poster: 'a.jpg',
    src: 'a.mp4',
    captions: 'a.vtt',
  };
  const client = api({
    mode: 'web',
    // Having no session leads to the form, which is what the tutorials will cover.
    read: async () => null,
    videos: async () => ({ series: [{ id: 'first', title: 'First steps', videos: [video] }] }),
  });
  render(<HelpChat mode="web" owner="visitor" api={client} slug={null} onArticle={() => {}} />);
  type(await screen.findByRole('textbox', { name: 'First name' }), 'Val');
  fireEvent.click(await screen.findByRole('button', { name: 'Watch tutorials' }));
  expect(screen.getByText('A look around')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Back to chat' }));
  // The log is hidden and not taken out while tutorials are shown, so the field keeps its value.
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'First name' }).value).toBe('Val');
});
