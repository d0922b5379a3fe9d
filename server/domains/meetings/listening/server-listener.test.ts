/*
 * Plays the part of the browser page against a real test server, so that restarts and lost pages
 * can be tried without a browser. The mocked page module only records keys and a way to close;
 * `tell` then posts to the keyed routes as the page opened last. Tones stand in for speech, so a
 * transcript shows which seconds arrived. The tests share hosts, opened pages and the running
 * listener, and their order matters: the second counts on the listener that the first leaves
 * behind.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, speakTones, toneName } from '#server/outside/speech/tones.ts';
import type { Call } from '#shared/records/calls.ts';
import type { CallSibboState, ListeningBeat, ListeningBegun } from '#shared/records/listening.ts';
import type { TranscriptView } from '#shared/records/meetings.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { allWrittenDown, goOnWritingDown } from '../writing-down.ts';
import { goOnListening } from './server-listener.ts';

/** The pages that were opened, the latest last. */
const opened = vi.hoisted((): { key: string; close: () => void }[] => []);
vi.mock('./listening-page.ts', () => {
  const open = new Set<string>();
  return {
    hasPage: (meetingId: string) => open.has(meetingId),
    // Stays pending until `close` is called, because the listener takes the end of this promise to
    // mean that the page is gone. The signal for hanging pages is not looked at here.
    openPage: (meetingId: string, key: string) =>
      new Promise<void>((resolve) => {
        // This set outlives `stop()`, just as a page outlives the server, so `hasPage` still finds
        // it after a restart.
        open.add(meetingId);
        const close = () => {
          open.delete(meetingId);
          resolve();
        };
        opened.push({ key, close });
      }),
    forgetPage: async () => {},
  };
});
// Any name that isn't empty will do: it is only checked for being there, and the mocked page
// starts nothing.
vi.mock('#server/core/files/browser.ts', () => ({ findBrowser: async () => 'a browser' }));

const server = openTestServer();
const organizationId = server.organization();
const hosts = ['Ann', 'Ben', 'Cat'].map((name) => server.join(organizationId, name, 'owner'));
let stop = goOnListening();
// Wrapped, so that it calls whatever `stop` holds at the end. The first test replaces it twice.
afterAll(() => stop());
const speech = await startSpeechServer();
afterAll(speech.stop);
afterAll(goOnWritingDown());
beforeAll(async () => {
  settings.speech.url = speech.address;
  speech.hear(hearTones);
  await hosts[0]?.ask('PATCH', '/ketto-ai', { enabled: true });
  await Promise.all(hosts.map(({ ask }) => ask('PUT', '/ketto-ai/consent', { agree: true })));
});

async function callOf(host: (typeof hosts)[number]) {
  const conversationId = makeConversation(hosts, { kind: 'group' });
  const { body } = await host.ask<Call>('POST', '/calls', { conversationId });
  const path = `/calls/${body.id}/sibbo`;
  return {
    // With `canListen: false` the server has to listen itself, and has to have room for one more.
    add: async () => (await host.ask('POST', path, { canListen: false })).status,
    sibbo: async () => (await host.ask<CallSibboState>('GET', path)).body.sibbo,
    transcript: async (id = '') => {
      // Pieces are written down after they have been taken in, so reading at once could miss
      // lines.
      await allWrittenDown();
      const { lines, gaps } = (await host.ask<TranscriptView>('GET', `/sibbo/meetings/${id}/transcript`))
        .body;
      return { said: lines.map(({ text }) => text), gaps };
    },
  };
}

/** What the page does that was opened last. */
async function tell<Answer>(what: string, given: object = {}, more = {}): Promise<Answer> {
  const isSound = given instanceof Blob;
  // The key is looked up with each request: once a second page opens, everything goes out under
  // its key.
  const answer = await server.fetch(`/api/sibbo-listener/${opened.at(-1)?.key}/${what}`, {
    method: 'POST',
    headers: { 'x-ketto-request': '1', 'content-type': isSound ? 'audio/wav' : 'application/json', ...more },
    body: isSound ? given : JSON.stringify(given),
  });
  return (await answer.json()) as Answer;
}
async function beginListening(): Promise<ListeningBegun> {
  const begun = await tell<ListeningBegun>('listen');
  if (!begun.announced) await tell('announced', { session: begun.session });
  await tell('beat', { session: begun.session });
  return begun;
}

const RATE = 16_000;
/**
 * One tone a second: seconds 10 to 12 are the samples 160,000 to 192,000.
 */
const sound = speakTones(70, RATE);
/** Sends what the first host said, from one second of the session to another. */
const hear = ({ session, nextSeq }: ListeningBegun, from: number, to: number) =>
  tell<ListeningBeat>('audio', pcmToWav(sound.slice(from * RATE, to * RATE), RATE), {
    'x-audio-seq': String(nextSeq + from),
    'x-audio-seconds': (to - from).toFixed(2),
    'x-audio-at': from.toFixed(3),
    'x-listen-session': session,
    'x-audio-speaker': hosts[0]?.membershipId,
  });
/**
 * The end is left out: `said(10, 12)` names tones 10 and 11.
 */
const said = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, place) => toneName(from + place));

test('what is said while the server starts anew is kept, and where its page is gone, everybody reads so', async () => {
  const { add, sibbo, transcript } = await callOf(hosts[0]!);
  expect(await add()).toBe(200);
  await vi.waitUntil(() => opened.length === 1);
  const first = await beginListening();
  const { state, meetingId } = (await sibbo())!;
  expect(state).toBe('live');
  stop();
  passTime(30_000);
  stop = goOnListening();
  // Its page has listened on, and comes back by itself.
  expect((await sibbo())?.state).toBe('live');
  expect(await hear(first, 10, 12)).toEqual({ state: 'live' });
  expect(await transcript(meetingId)).toEqual({ said: said(10, 12), gaps: [] });

  // The whole computer starts anew.
  stop();
  // Closed after `stop()`, so that the old loop returns instead of opening another page. The next
  // start finds none and sets Sibbo to paused.
  opened.at(-1)?.close();
  passTime(60_000);
  stop = goOnListening();
  expect((await sibbo())?.state).toBe('paused');
  await vi.waitUntil(() => opened.length === 2);
  // The next page finds what the first one had not sent.
  await hear(first, 40, 42);
  // `announced` is false again after the loss, so `beginListening` announces a second time.
  expect(await beginListening()).toMatchObject({ announced: false, state: 'live' });
  expect((await sibbo())?.state).toBe('live');
  const { said: all, gaps } = await transcript(meetingId);
  expect(all).toEqual([...said(10, 12), ...said(40, 42)]);
  expect(gaps).toMatchObject([{ isLost: true }]);
  const [{ from, to } = { from: '', to: '' }] = gaps;
  // It begins after the last word that was heard.
  const seconds = (Date.parse(to ?? '') - Date.parse(from)) / 1000;
  // The clock was moved by 30 and then 60 seconds, so a gap counted from the start of the session
  // would last about 90 and be too long. From second 42 it is about 48.
  expect([seconds > 45, seconds < 75]).toEqual([true, true]);
});

// The first test's listener still holds one of the two places, so only one of these two hosts gets
// the other.
test('of hosts who add Sibbo at the same time, no more get a listener than there are', async () => {
  const calls = await Promise.all(hosts.slice(1).map(callOf));
  const answers = await Promise.all(calls.map(({ add }) => add()));
  // Sets, since either host may come first.
  expect(new Set(answers)).toEqual(new Set([200, 409]));
});
