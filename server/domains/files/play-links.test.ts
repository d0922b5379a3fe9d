/*
 * Follows a play link through its life: it is asked for with a token, used without one, and then
 * fails for another file, after its time and after logout.
 */
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { FileInfo, PlayLink } from '#shared/records/files.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();

test('a player gets one file in parts, for some hours, and only while its person is signed in', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const send = async (name: string) => {
    const headers = {
      authorization: `Bearer ${ann.token}`,
      'x-ketto-request': '1',
      'content-type': 'application/octet-stream',
      'x-file-name': name,
    };
    const answer = await server.fetch('/api/v1/files', { method: 'POST', headers, body: 'a sound' });
    return ((await answer.json()) as FileInfo).id;
  };
  const [id, other] = [await send('one.mp3'), await send('other.mp3')];
  const { url } = (await ann.ask<PlayLink>('POST', `/files/${id}/link`)).body;
  // Sends no token, so the link alone must let it in. From byte 2 on, "a sound" is "sound".
  const play = async (address: string) => {
    const answer = await server.fetch(address, { headers: { range: 'bytes=2-' } });
    return [answer.status, answer.ok ? await answer.text() : ''];
  };
  expect(await play(url)).toEqual([206, 'sound']);
  // Only the id in the path changes. The sealed part still names the first file, so the request
  // goes on without a token.
  expect(await play(url.replace(id, other))).toEqual([401, '']);
  // One hour beyond the six that a link lasts.
  moveClock(7 * HOUR_MS);
  expect(await play(url)).toEqual([401, '']);
  const newer = (await ann.ask<PlayLink>('POST', `/files/${id}/link`)).body.url;
  expect(await play(newer)).toEqual([206, 'sound']);
  // The newer link still has time left, but the session whose token it holds has ended.
  await ann.ask('POST', '/session/logout');
  expect(await play(newer)).toEqual([401, '']);
});
