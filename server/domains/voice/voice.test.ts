/*
 * Drives the voice routes through a real test server, with a local speech server standing in for
 * the engine: what the engine hears is set with `speech.hear`, and what it was sent is read back
 * from `speech.asked`. The tests run in order and share one organization, its word lists and the
 * mutable `settings`, so a test that changes the engine's address or the heard text puts it back
 * for those after it. Ann is the owner, who may change team words, and Ben is the plain member.
 * People whose counts or lists must start empty join within their own test.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { all, insert, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { startTranslator } from '#server/outside/translator/translator.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type {
  AddedVoiceWord,
  AddedWordPack,
  Transcript,
  VoiceStatus,
  VoiceWords,
} from '#shared/records/voice.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { polishPlainly } from './polishing.ts';
import { tellsSpeakersApart } from './speech-engine.ts';

const server = openTestServer();
const speech = await startSpeechServer();
afterAll(speech.stop);
// Set before the first request goes out. Later tests point this at other addresses while the
// server runs, so it has to be read per request and not once at the start.
settings.speech.url = speech.address;

const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
// Done by the owner before any test, as transcribing is refused while the organization's switch is
// off.
await ann.ask('PATCH', '/voice', { enabled: true });

/**
 * Has ffmpeg write a plain tone to its standard output, so the length is real. What the tone says
 * does not matter, as the speech server answers with whatever it was told to hear. The arguments
 * are split at spaces, so none of them may contain one; `maxBuffer` allows 8 MiB of sound.
 */
const recordingOf = (seconds: number, format = 'webm') => {
  const sound = `-v error -f lavfi -i sine=frequency=300:duration=${seconds} -c:a libopus -f ${format} -`;
  return new Uint8Array(execFileSync('ffmpeg', sound.split(' '), { maxBuffer: 2 ** 23 }));
};
const threeSeconds = recordingOf(3);

/**
 * `seconds` is only what the page claims in a header; the true length is that of `body`. Tests set
 * the two apart to show which one counts.
 */
async function say(who: { token: string }, body = threeSeconds, seconds = '3', path = '/voice/transcribe') {
  const answer = await server.fetch(`/api/v1${path}`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${who.token}`,
      'x-ketto-request': '1',
      'content-type': 'audio/webm',
      'x-audio-seconds': seconds,
    },
    body,
  });
  // The type promises both fields, but an answer carries the transcript or the error, so check the
  // status before relying on either.
  const told = (await answer.json()) as { transcript: Transcript; error: { code: string } };
  return { status: answer.status, ...told };
}

const add = (who: typeof ann, text: string, soundsLike: string | null, scope = 'mine', more = {}) =>
  who.ask<AddedVoiceWord>('POST', '/voice/words', { text, soundsLike, scope, ...more });

// The words added here stay for the rest of the file: “Kay” for the team and “key” for Ben, both
// for the sound “quay”.
test('what people say is written with their words, then the team’s, and nothing of it stays', async () => {
  expect((await say(ben)).transcript).toMatchObject({ text: 'the quay is here', seconds: 3 });
  expect((await add(ann, 'Kay', 'quay', 'team')).body.outcome).toBe('added');
  expect((await say(ben)).transcript.text).toBe('the Kay is here');
  await add(ben, 'key', 'quay');
  // How long the page says it is changes nothing.
  expect((await say(ben, threeSeconds, '100')).transcript).toMatchObject({
    text: 'the key is here',
    seconds: 3,
  });
  // Ann has no word of her own for “quay”, so the team's applies to her, while Ben's own has just
  // won over it.
  expect((await say(ann)).transcript.text).toBe('the Kay is here');
  // The last request was Ann's, so the one before it is Ben's with the claimed 100 seconds. Its
  // 96,044 bytes fit the three real seconds, and the hints name his own word ahead of the team's.
  expect(speech.asked.at(-2)).toEqual({ bytes: 44 + 3 * 32_000, hints: 'key, Kay' });

  // From here on the engine fails, until it is given a text again.
  speech.hear(null);
  expect(await say(ben)).toMatchObject({ status: 502, error: { code: 'engine_failed' } });
  speech.hear('the quay is here');
  expect(await say(ben, new Uint8Array(1000))).toMatchObject({ status: 422, error: { code: 'unreadable' } });
  // Checked after both failures, so it covers recordings that were refused as well as those that
  // were written down.
  expect(readdirSync(join(settings.data, 'arriving-files'))).toEqual([]);
  // Ben has asked five times; the failed engine and the unreadable sound are not counted against
  // him.
  expect(all(sql`select seconds from voiceUses where userId = ${ben.userId}`)).toHaveLength(3);
});

test('whisper.cpp listens for the language and is not asked who speaks, and a busy engine is asked once more', async () => {
  const dora = server.join(organizationId, 'Dora');
  // The engine turns away one request and answers the next, which the person never notices.
  speech.hear('hier ist der Kai', { busy: 1 });
  expect((await say(dora)).transcript.text).toBe('hier ist der Kai');
  // Another address, as it is remembered by that.
  settings.speech.url = `${speech.address}/v1`;
  speech.hear('hier ist der Kai', { whispers: true });
  // Emptied in place, because the speech server goes on adding to this same array.
  speech.asked.length = 0;
  await say(dora);
  await say(dora);
  // Two recordings make three requests. The first is tried without a language and then again with
  // “auto”; the second goes straight to “auto”, as the answer is remembered for this address.
  expect(speech.asked.map(({ language }) => language)).toEqual([undefined, 'auto', 'auto']);
  expect(await tellsSpeakersApart()).toBe(false);
  // The tests below need the first address and the English sentence again.
  settings.speech.url = speech.address;
  speech.hear('the quay is here');
});

test('recordings have an end, and so has a day', async () => {
  const cleo = server.join(organizationId, 'Cleo');
  // The page claims 3 seconds for a recording of 125, and the real length decides.
  expect(await say(cleo, recordingOf(125), '3')).toMatchObject({ status: 413 });
  // Writes past uses straight into the table, which spares the test an hour of sound.
  const talked = (times: number, seconds: number) =>
    write(() => {
      for (let left = times; left > 0; left--) {
        insert('voiceUses', { id: randomUUID(), userId: cleo.userId, at: now(), seconds });
      }
    });
  // 3598 seconds used and 3 more would make 3601, which is over the day's share.
  talked(1, 3598);
  expect(await say(cleo)).toMatchObject({ status: 429, error: { code: 'day_is_full' } });
  // More than a day passes, so the earlier uses no longer count.
  passTime(25 * HOUR_MS);
  expect((await say(cleo)).status).toBe(200);
  // With the recording just made these are 30 uses of only 32 seconds together, so the refusal is
  // for their number and not their length.
  talked(29, 1);
  expect(await say(cleo)).toMatchObject({ status: 429, error: { code: 'too_often' } });
});

test('each list is its people’s, and a word is on it once', async () => {
  const dan = server.join(organizationId, 'Dan');
  expect((await add(dan, 'Duramax', null, 'team')).status).toBe(403);
  // The spaces around the word go, and a sound that is the same word in capitals is stored as
  // none.
  const first = await add(dan, ' Duramax ', 'DURAMAX');
  expect(first.body).toMatchObject({ outcome: 'added', mine: [{ text: 'Duramax', soundsLike: null }] });
  expect((await add(dan, 'duramax', 'dura max')).body.outcome).toBe('changed');
  // Adding the word without a sound does not take away the sound it has.
  expect((await add(dan, 'duramax', null)).body).toMatchObject({
    outcome: 'already',
    mine: [{ text: 'duramax', soundsLike: 'dura max' }],
    canManageTeam: false,
  });
  await add(dan, 'Moog', null);
  // The id from the first answer still holds, as the later additions changed that row and made no
  // new one.
  const [word] = first.body.mine;
  const again = await dan.ask<{ error: { message: string } }>('PATCH', `/voice/words/${word?.id}`, {
    text: 'moog',
  });
  expect([again.status, again.body.error.message]).toEqual([409, '“moog” is already on the list.']);
  // Even an owner cannot reach another person's own word, and is told that it does not exist.
  expect((await ann.ask('DELETE', `/voice/words/${word?.id}`)).status).toBe(404);
  expect((await dan.ask<VoiceWords>('DELETE', `/voice/words/${word?.id}`)).body.mine).toHaveLength(1);

  const pack = () => ann.ask<AddedWordPack>('POST', '/voice/words/starter', { pack: 'auto_repair' });
  // The second request starts after the first has ended, finds all 51 words there and adds none.
  expect([(await pack()).body.added, (await pack()).body.added]).toEqual([51, 0]);
});

test('a word goes to the person’s other organizations, to the team’s list only where they are in charge', async () => {
  const places = ['North', 'South'].map((name) => server.organization(name)) as [string, string];
  // The last argument gives the same user a membership in each place, with a different role.
  const north = server.join(places[0], 'Ann', 'admin', ann.userId);
  const south = server.join(places[1], 'Ann', 'staff', ann.userId);
  const { body } = await add(ann, 'Brembo', null, 'team', { everywhere: true });
  // Ann is in charge in North only, so South is named as skipped.
  expect(body.elsewhere).toEqual({ done: 1, skipped: 'South' });
  expect((await north.ask<VoiceWords>('GET', '/voice/words')).body.team).toMatchObject([{ text: 'Brembo' }]);
  // Her own list needs no such role, so both places take the word, and `skipped` is absent, not
  // empty.
  expect((await add(ann, 'Denso', null, 'mine', { everywhere: true })).body.elsewhere).toEqual({ done: 2 });
  expect((await south.ask<VoiceWords>('GET', '/voice/words')).body.mine).toMatchObject([{ text: 'Denso' }]);
});

test('a voice note is written down once, for all who hear it', async () => {
  const upload = await server.fetch('/api/v1/files', {
    method: 'POST',
    headers: { authorization: `Bearer ${ben.token}`, 'x-ketto-request': '1', 'x-file-name': 'note.ogg' },
    body: recordingOf(2, 'ogg'),
  });
  const { id } = (await upload.json()) as FileInfo;
  const transcript = (who: typeof ann) => who.ask<{ text: string }>('POST', `/files/${id}/transcript`, {});
  // Ann cannot see the file until Ben sends it to a conversation she is in.
  expect((await transcript(ann)).status).toBe(404);
  const place = makeConversation([ann, ben], { private: true });
  await ben.ask('POST', `/chat/conversations/${place}/messages`, {
    text: '',
    fileIds: [id],
    clientKey: randomUUID(),
  });
  await add(ben, 'key', 'quay');
  const before = speech.asked.length;
  // Both ask at the same moment, which must still lead to a single request to the engine. Ann
  // reads “key” too, though her own dictation gives “Kay”: the words applied are Ben's, who sent
  // the note.
  const texts = await Promise.all([transcript(ann), transcript(ben)]);
  expect(texts.map(({ body }) => body.text)).toEqual(['the key is here', 'the key is here']);
  expect((await transcript(ann)).body.text).toBe('the key is here');
  expect(speech.asked).toHaveLength(before + 1);

  const translator = await startTranslator();
  settings.translation.url = translator.address;
  translator.teach('the key is here', 'der Schlüssel ist hier');
  const inGerman = () => ann.ask('POST', `/files/${id}/transcript`, { translateTo: 'de' });
  const told = { text: 'the key is here', translated: { text: 'der Schlüssel ist hier' } };
  expect([(await inGerman()).body, (await inGerman()).body]).toEqual([told, told]);
  // The second request for German was answered from what was kept.
  expect(translator.asked).toHaveLength(1);
  const { body } = await ann.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`);
  expect(body.messages[0]?.files[0]?.spoken).toBe('en');
  await translator.stop();
  settings.translation.url = '';
});

test('Halvo Qimo polishes once it is switched on and allowed', async () => {
  const polish = () =>
    ben.ask<{ text: string; error: { details: unknown } }>('POST', '/voice/polish', {
      text: 'uh we meet at nine. bring the key',
      as: 'message',
      tone: 'as_said',
    });
  // Two gates in turn: 409 until the organization switches it on, then 403 until Ben himself
  // agrees.
  expect((await polish()).status).toBe(409);
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  expect(await polish()).toMatchObject({
    status: 403,
    body: { error: { details: [{ path: 'qimo_consent' }] } },
  });
  await ben.ask('PUT', '/ketto-ai/consent', { agree: true });
  expect((await polish()).body.text).toBe('We meet at nine. Bring the key.');
  // The filler and its commas go and the sentence gets its full stop, but the closing lines stay
  // without one.
  expect(polishPlainly('I, uh, think so\n\nKind regards\nNora')).toBe('I think so.\n\nKind regards\nNora');
});

test('sample words are for this computer’s own people alone', async () => {
  settings.speech.url = '';
  const { transcript } = await say(ben);
  expect(transcript.engine.demo).toBe(true);
  // Once the server listens on all interfaces the demo engine no longer counts as available,
  // although the organization's switch is still on.
  settings.host = '0.0.0.0';
  expect((await ben.ask<VoiceStatus>('GET', '/voice')).body).toMatchObject({
    available: false,
    enabled: true,
  });
  expect((await say(ben)).status).toBe(409);
  // Both settings are shared by the whole file and are put back.
  settings.host = '127.0.0.1';
  settings.speech.url = speech.address;
});
