import { expect, test } from 'vitest';
import type { RoomSignal } from '#shared/records/media-rooms.ts';
import { peerRooms } from './peer-rooms.ts';

const places = [1, 2].map((id) => ({ id, identity: `${id}`, name: `${id}` }));
const rooms = peerRooms({ placesIn: () => places, goneFrom: () => new Map() });
const [ann, ben] = [1, 2].map((id) => ({ id, room: 'call', sessionId: null })) as [Place, Place];
type Place = Parameters<typeof rooms.openStream>[0];

/** Everything that Ben's page hears from the start, as it comes. */
const listen = (headers: Record<string, string> = {}, query = '') => {
  const request = new Request(`http://varno.example/signals${query}`, { headers });
  const reader = rooms.openStream(ben, request, null).body?.pipeThrough(new TextDecoderStream()).getReader();
  return async (events: number) => {
    let text = '';
    for (let left = events; left > 0; left -= 1) text += (await reader?.read())?.value ?? '';
    const attempts = [...text.matchAll(/"attempt":(\d+)/g)].map(([, attempt]) => Number(attempt));
    return { attempts, last: /id: (\d+)(?![^]*id: )/.exec(text)?.[1] ?? '' };
  };
};
const say = (...attempts: number[]) => {
  for (const attempt of attempts) rooms.passSignals(ann, ben.id, [{ attempt } satisfies RoomSignal]);
};

test('what was said while a line was missing, or dead unnoticed, comes over the next one, and only that', async () => {
  say(1);
  const first = listen();
  const { attempts, last } = await first(3);
  expect(attempts).toEqual([1]);
  // The server still takes this stream for a good one.
  say(2, 3);
  expect((await listen({}, `?after=${last}`)(4)).attempts).toEqual([2, 3]);
  say(4);
  // Coming back by itself, a browser tells with a header how far it heard.
  const heard = String(Number(last) + 2);
  expect((await listen({ 'last-event-id': heard }, `?after=${last}`)(3)).attempts).toEqual([4]);
});
