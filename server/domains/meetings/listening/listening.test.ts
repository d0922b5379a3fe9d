/*
 * Plays calls and a presentation through the HTTP interface of a test server, with tones for
 * speech, and checks what is written down and what each person reads of Sibbo meanwhile. A call is
 * made by callOf, whose helpers act in the name of its people; begin opens a listening session of
 * the host, and hear sends sound at a second of that session. The tests share one server, three
 * people and one speech server, and move its clock with passTime. What was sent has to be awaited
 * with allWrittenDown before a transcript is read.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { all, insert, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { endWhatIsOver } from '#server/domains/calls/public/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, speakTones, toneName } from '#server/outside/speech/tones.ts';
import type { Call } from '#shared/records/calls.ts';
import type { CallSibboState, ListeningBegun } from '#shared/records/listening.ts';
import type { MeetingLive, TranscriptView } from '#shared/records/meetings.ts';
import type { FollowedState, Presentation } from '#shared/records/presentations.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { allWrittenDown, goOnWritingDown } from '../writing-down.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann Lee', 'owner');
const ben = server.join(organizationId, 'Ben Ray');
const gus = server.join(organizationId, 'Gus', 'guest');
type Person = typeof ann;

const speech = await startSpeechServer();
afterAll(speech.stop);
// Called right here, so writing down runs during the tests; what it returns is called after them.
afterAll(goOnWritingDown());
beforeAll(async () => {
  settings.speech.url = speech.address;
  speech.hear(hearTones);
  await allowQimo(ann, ben);
});

const RATE = 16_000;
/**
 * One tone for each second, named by its number, so a text tells which second of sound it came
 * from. Sound past second 50 needs a longer row, because a slice beyond the end is empty.
 */
const sound = speakTones(50, RATE);

/**
 * The first person is the host, who starts the call; the others join one after another, so Sibbo
 * finds them all there.
 */
async function callOf(...[host, ...others]: [Person, ...Person[]]) {
  const conversationId = makeConversation([host, ...others], { kind: 'group' });
  const { body } = await host.ask<Call>('POST', '/calls', { conversationId });
  for (const { ask } of others) {
    await ask('POST', `/calls/${body.id}/join`);
  }
  const path = `/calls/${body.id}/sibbo`;
  // An empty `what` adds Sbbo itself. Just the body comes back, so a test that expects a refusal
  // asks directly and looks at the status.
  const press = async (person: Person, what = '', given: object = {}) =>
    (await person.ask<CallSibboState>('POST', path + what, given)).body;
  const read = async (person: Person) => (await person.ask<CallSibboState>('GET', path)).body;
  // Each call opens a new session, as another device of the host or a page loaded again would.
  // Where it was not announced yet, the announcement is confirmed at once, which also ends a pause
  // that waits for it.
  const begin = async () => {
    const { body: begun } = await host.ask<ListeningBegun>('POST', `${path}/listen`);
    if (!begun.announced) await press(host, '/announced', { session: begun.session });
    // Counts on for each piece of this session, also when pieces are sent out of the order in
    // which they were spoken.
    let seq = begun.nextSeq;
    /** `from`, `to`: seconds since it listens. */
    const hear = async (speaker: Person, from: number, to: number, tones = sound) => {
      // Second 14 to 14.8 is sample 224,000 to 236,800. The same `from` goes into x-audio-at, so
      // tone and time agree unless other tones are given.
      const samples = tones.slice(from * RATE, to * RATE);
      const answer = await server.fetch(`/api/v1${path}/audio`, {
        method: 'POST',
        headers: {
          authorization: `Bearer ${host.token}`,
          'x-ketto-request': '1',
          'content-type': 'audio/wav',
          'x-audio-seq': String(seq++),
          'x-audio-seconds': (to - from).toFixed(2),
          'x-audio-at': from.toFixed(3),
          'x-listen-session': begun.session,
          'x-audio-speaker': speaker.membershipId,
        },
        body: pcmToWav(samples, RATE),
      });
      // The state beside the status is what the device has to do next, as in the answer to a beat.
      return { status: answer.status, ...((await answer.json()) as { state?: string }) };
    };
    return { ...begun, hear };
  };
  const transcript = async (meetingId: string) =>
    (await host.ask<TranscriptView>('GET', `/sibbo/meetings/${meetingId}/transcript`)).body.lines.map(
      ({ who, text }) => [who.name, text],
    );
  /** Seconds that nobody heard. */
  const lost = async (meetingId: string) =>
    (await host.ask<TranscriptView>('GET', `/sibbo/meetings/${meetingId}/transcript`)).body.gaps.map(
      ({ from, to, isLost = false }) => (isLost ? (Date.parse(to ?? '') - Date.parse(from)) / 1000 : 0),
    );
  // In `lost`, a gap that is not marked as lost counts 0 and one that is still open gives NaN, so
  // neither passes for a real length.
  return { id: body.id, conversationId, press, read, begin, transcript, lost };
}
/**
 * `to` is left out: 14 to 15 is the single line of tone 14.
 */
const said = (name: string, from: number, to: number) =>
  Array.from({ length: to - from }, (_, place) => [name, toneName(from + place)]);

test('each word stands once, under its speaker and in its order, however late it comes', async () => {
  const { press, read, begin, transcript, conversationId } = await callOf(ann, ben, gus);
  expect(await read(ben)).toEqual({ sibbo: null, canAdd: true });
  expect((await read(gus)).canAdd).toBe(false);
  expect((await gus.ask('POST', '/calls/none/sibbo')).status).toBe(404);
  const { sibbo } = await press(ann, '', { canListen: true });
  expect(sibbo).toMatchObject({ state: 'joining', mine: true, listen: 'app', host: { name: 'Ann Lee' } });
  // Somebody else presses at the same time.
  expect((await press(ben, '', { canListen: true })).sibbo).toMatchObject({ mine: false, state: 'joining' });
  const meetingId = sibbo?.meetingId ?? '';
  const { hear } = await begin();
  expect((await read(gus)).sibbo?.state).toBe('live');

  // A piece cannot start later than now, so without this step all of them would be moved to the
  // present and lose their order.
  passTime(20_000);
  // Ben says "No." right after Ann's question, and it comes first.
  expect(await hear(ben, 14, 14.8)).toEqual({ status: 200, state: 'live' });
  // The cut at 9.9 goes through tone 9, whose last tenth comes with the next piece after this one
  // is written down. It must still stand there once.
  await hear(ann, 0, 9.9);
  await allWrittenDown();
  await hear(ann, 9.9, 13.9);
  // Pressed again, because the answer was lost.
  for (const clientKey of ['one-mark', 'one-mark']) await press(ann, '/mark', { clientKey });
  await hear(gus, 15, 16);
  await allWrittenDown();
  passTime(120_000);
  // About 140 seconds have passed, so the end lies near second 40.
  expect((await press(ann, '/end', { ago: 100 })).sibbo).toBeNull();
  // Second 16 is before that end, so these words still belong to the meeting, while the device is
  // told to stop.
  expect(await hear(ben, 16, 18)).toEqual({ status: 200, state: 'stop' });
  // Second 100 is after the end that the host chose, so it is refused.
  expect((await hear(ben, 100, 102, speakTones(110, RATE))).status).toBe(409);
  await allWrittenDown();
  expect(await transcript(meetingId)).toEqual([
    ...said('Ann Lee', 0, 14),
    ...said('Ben Ray', 14, 15),
    ...said('Gus', 15, 16),
    ...said('Ben Ray', 16, 18),
  ]);
  const { body } = await ann.ask<MeetingLive>('GET', `/sibbo/meetings/${meetingId}/live`);
  expect(body).toMatchObject({ place: { id: conversationId }, meeting: { endedBy: 'host' } });
  // The mark was set near second 20, before tones 16 and 17 had been sent. Its text is
  // nevertheless the last word spoken before it.
  expect(body.notes?.items).toMatchObject([{ label: 'marked', text: toneName(17) }]);
});

test('nobody reads that nothing is heard before whoever listens has stopped', async () => {
  const { press, read, begin, id } = await callOf(ann, ben);
  await press(ann, '', { canListen: true });
  const { session } = await begin();
  const beat = async (more = {}) =>
    (await ann.ask<{ state: string }>('POST', `/calls/${id}/sibbo/beat`, { session, ...more })).body.state;
  // Pressed elsewhere: her page learns of it with its next beat.
  const pausing = press(ann, '/pause');
  // The request to pause is still open here: it waits until the listening page says that it is
  // quiet, or ten seconds have gone by. These beats do not say so yet.
  await expect.poll(() => beat()).toBe('paused');
  expect((await read(ben)).sibbo?.state).toBe('live');
  await beat({ quiet: true });
  expect((await pausing).sibbo?.state).toBe('paused');
  expect((await read(ben)).sibbo?.state).toBe('paused');
  // A pause counts that begins in the very moment in which the one before it ended.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  expect((await press(ann, '/resume', { session })).sibbo?.state).toBe('live');
  // The session shows that the listener itself pressed, so quiet is noted at once and no beat is
  // needed. The clock stands still, which gives this pause the same moment as the resume before
  // it.
  expect((await press(ann, '/pause', { session })).sibbo?.state).toBe('paused');
  clock.mockRestore();
  expect((await ben.ask('POST', `/calls/${id}/sibbo/resume`)).status).toBe(404);
  // Pressed elsewhere again: her page says it aloud before it goes on.
  const resuming = press(ann, '/resume');
  await expect.poll(() => beat()).toBe('again');
  // The confirmation within begin lets Sibbo go on, and that is what the open request to resume
  // waits for.
  expect(await begin()).toMatchObject({ announced: false });
  expect((await resuming).sibbo?.state).toBe('live');

  // On hold, her page has let go of everybody. Back again, it says aloud that it listens, and only then does.
  await ann.ask('POST', `/calls/${id}/hold`, { on: true });
  expect((await read(ben)).sibbo?.state).toBe('paused');
  await ann.ask('POST', `/calls/${id}/join`);
  // Being back in the call is not enough: the pause stays until the announcement is confirmed
  // again.
  expect((await read(ben)).sibbo?.state).toBe('paused');
  expect(await begin()).toMatchObject({ announced: false, state: 'live' });
  expect((await read(ben)).sibbo?.state).toBe('live');

  await ann.ask('POST', `/calls/${id}/leave`);
  expect((await read(ben)).sibbo).toBeNull();
});

test('of two devices of the host the newer one counts, and when it is gone the other goes on', async () => {
  const { press, begin, id, transcript } = await callOf(ann, ben);
  const { sibbo } = await press(ann, '', { canListen: true });
  const first = await begin();
  passTime(10_000);
  const second = await begin();
  // Everybody was told when the first device began, and nothing is paused, so the second one
  // starts without saying it again.
  expect(second.announced).toBe(true);
  passTime(10_000);
  expect((await first.hear(ben, 0, 2)).state).toBe('elsewhere');
  // Second 12 of the first device is second 2 of the second, which began ten seconds later. Both
  // send the same stretch, with tones shifted by 10 for the second, and it may be written down
  // once.
  await first.hear(ben, 12, 14);
  await second.hear(ben, 2, 4, speakTones(10, RATE, 10));
  await ann.ask('POST', `/calls/${id}/sibbo/beat`, { session: second.session, over: true });
  // The newer device has gone, which paused Sibbo until it is announced again, and the first is
  // now the latest. Tone 14 fell into the time of the newer one and does not appear below.
  expect((await first.hear(ben, 14, 15)).state).toBe('again');
  await press(ann, '/end');
  await allWrittenDown();
  expect(await transcript(sibbo?.meetingId ?? '')).toEqual([
    ...said('Ben Ray', 0, 2),
    ...said('Ben Ray', 12, 14),
  ]);
});

test('where the device of the host broke down, the transcript tells from when to when words are missing', async () => {
  const { press, begin, lost } = await callOf(ann, ben);
  const { sibbo } = await press(ann, '', { canListen: true });
  const first = await begin();
  passTime(20_000);
  await first.hear(ben, 10, 12);
  passTime(50_000);
  // The first session never said that it was over, so this one notes the time since it was last
  // heard as lost.
  const second = await begin();
  // The browser had kept some of it.
  await first.hear(ben, 30, 32, speakTones(40, RATE));
  await second.hear(ben, 0, 1);
  await allWrittenDown();
  // The late piece moves the start of the gap from second 12 to 32, and the second device began at
  // 70. Rounding takes away the milliseconds that the test itself needs.
  expect((await lost(sibbo?.meetingId ?? '')).map(Math.round)).toEqual([70 - 32]);
});

test('who talk on while nobody reaches the server lose no word of that', async () => {
  const { press, read, begin, transcript } = await callOf(ann, ben);
  const { sibbo } = await press(ann, '', { canListen: true });
  const { hear } = await begin();
  // Their beats are missing, so for the server the call is over.
  passTime(110_000);
  endWhatIsOver();
  expect((await read(ben)).sibbo).toBeNull();
  passTime(30_000);
  // Second 125 is later than the end near 110, yet it is kept, because here the server ended the
  // call for want of beats and not the host.
  expect(await hear(ben, 125, 127, speakTones(130, RATE))).toEqual({ status: 200, state: 'stop' });
  await allWrittenDown();
  expect(await transcript(sibbo?.meetingId ?? '')).toEqual(said('Ben Ray', 125, 127));
});

test('guests get no notes, and checks are for the host alone', async () => {
  const { press, read } = await callOf(ann, ben, gus);
  const { sibbo } = await press(ann, '', { canListen: true });
  const meetingId = sibbo?.meetingId ?? '';
  write(() => {
    // Written straight into the table, since no speech here would lead to such notes; `n` counts
    // from 1.
    for (const [n, label] of ['decision', 'check'].entries())
      insert('meetingNotes', { meetingId, n: n + 1, label, text: label, at: '2027-01-01T10:00:00.000Z' });
  });
  const labels = async (person: Person) => (await read(person)).sibbo?.notes.map(({ label }) => label);
  expect(await labels(ann)).toEqual(['decision', 'check']);
  expect(await labels(ben)).toEqual(['decision']);
  expect(await labels(gus)).toEqual([]);
  expect(all(sql`select 1 from listenings`).length).toBeGreaterThan(0);
});

test('whoever follows a presentation without a room reads with its slides what Sibbo does', async () => {
  const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1' };
  const upload = { method: 'POST', headers: { ...headers, 'x-file-name': 'Plan.pdf' }, body: '%PDF-1.7' };
  const { id: fileId } = (await (await server.fetch('/api/v1/files', upload)).json()) as { id: string };
  const { body: shown } = await ann.ask<Presentation>('POST', '/presentations', { fileId, pages: 4 });
  const follow = async () => {
    // Asked without a token: the last part of the link is what lets a follower in.
    const answer = await server.fetch(`/api/p/${shown.link?.split('/p/')[1]}/state`);
    return ((await answer.json()) as FollowedState).sibbo;
  };
  const path = `/presentations/${shown.id}/sibbo`;
  expect((await ben.ask('POST', path, { canListen: true })).status).toBe(404);
  const { body } = await ann.ask<CallSibboState>('POST', path, { canListen: true });
  expect(body.sibbo?.announcement).toMatch(/^This presentation is being recorded by Sibbo/);
  // Sibbo is added but not announced, and followers read nothing of it until then.
  expect(await follow()).toBeUndefined();
  const { session } = (await ann.ask<ListeningBegun>('POST', `${path}/listen`)).body;
  await ann.ask('POST', `${path}/announced`, { session });
  expect(await follow()).toBe('live');
  // What the presenter's page gets is saved again as it is.
  const { body: own } = await ann.ask<Presentation>('GET', `/presentations/${shown.id}`);
  expect(own.state).not.toHaveProperty('sibbo');
  await ann.ask('POST', `${path}/pause`, { session });
  expect(await follow()).toBe('paused');
  await ann.ask('POST', `${path}/resume`, { session });
  passTime(20_000);
  await ann.ask('DELETE', `/presentations/${shown.id}`);
  const late = {
    ...headers,
    'content-type': 'audio/wav',
    'x-audio-seq': '0',
    'x-audio-seconds': '2',
    'x-audio-at': '2',
    'x-listen-session': session,
    'x-audio-speaker': 'g-0123456789ab',
    'x-speaker-name': encodeURIComponent('Zoë'),
  };
  const said = { method: 'POST', headers: late, body: pcmToWav(sound.slice(0, 2 * RATE), RATE) };
  // The presentation is gone, but second 2 lies before its end near second 20, so the piece is
  // taken.
  expect((await server.fetch(`/api/v1${path}/audio`, said)).status).toBe(200);
  await allWrittenDown();
  const { body: told } = await ann.ask<TranscriptView>(
    'GET',
    `/sibbo/meetings/${body.sibbo?.meetingId}/transcript`,
  );
  // This speaker is no member, so the name from the header stands as a label. The sound starts at
  // tone 0 although it was sent for second 2, hence t0 and t1.
  expect(told.lines.map(({ who, text }) => [who.label, text])).toEqual([
    ['Zoë', 't0'],
    ['Zoë', 't1'],
  ]);
});
