/*
 * Checks what LiveKit is told about who may speak, both in the updates for people already in a
 * room and in the grant inside a token. No server is needed: `fetch` is replaced, and the token is
 * verified with the key and secret that signed it.
 */
import { TokenVerifier } from 'livekit-server-sdk';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { letSpeakInLiveKitRoom, liveKitToken } from './live-kit.ts';
import { settings } from './settings.ts';

const own = settings.liveKit;
beforeEach(() => {
  settings.liveKit = { url: 'ws://livekit.example', key: 'key', secret: 'a secret of 32 letters at least.' };
});
afterEach(() => {
  settings.liveKit = own;
  vi.unstubAllGlobals();
});

it('lets whoever may speak send their voice, and nothing else', async () => {
  const updates: unknown[] = [];
  const participants = [
    { identity: 'presenter', permission: { canPublish: true } },
    { identity: 'ann', permission: { canPublish: false } },
    { identity: 'ben', permission: { canPublish: true } },
    { identity: 'eve', permission: { canPublish: false } },
  ];
  vi.stubGlobal('fetch', async (url: URL | string, { body }: { body: string }) => {
    if (String(url).endsWith('/UpdateParticipant')) updates.push(JSON.parse(body));
    return Response.json({ participants });
  });
  // Only those whose present right differs from the answer are updated: ann gains it, ben loses
  // it, presenter and eve stay as they are.
  await letSpeakInLiveKitRoom('talk', (identity) => ['presenter', 'ann'].includes(identity));
  expect(updates).toMatchObject([
    {
      identity: 'ann',
      permission: { canPublish: true, canPublishSources: ['MICROPHONE'], canPublishData: true },
    },
    { identity: 'ben', permission: { canSubscribe: true, canPublishData: true } },
  ]);
  // A false may be left out of the JSON, so this rules out true instead.
  expect(updates[1]).not.toHaveProperty('permission.canPublish', true);

  const { key, secret } = settings.liveKit;
  const token = await liveKitToken({ room: 'talk', identity: 'ann', name: 'Ann', sends: 'voice' });
  const { video } = await new TokenVerifier(key, secret).verify(token);
  expect(video).toMatchObject({ canPublish: true, canPublishSources: ['microphone'] });
});
