/** A LiveKit server, where the settings name one: it carries the calls of larger teams. */
import { settings } from '#server/core/settings.ts';
import { SCREEN_TRACK_SUFFIX, SOUND_TRACK_SUFFIX } from '#shared/vocabulary/calls.ts';

/** For coming in. Whoever is there gets new ones from the LiveKit server, and whoever was taken out has none for long. */
const TOKEN_LIFE = '10m';

export const hasLiveKit = (): boolean => settings.liveKit.url !== '';

/** The library is large, and most teams never need it. */
const library = () => import('livekit-server-sdk');

type Joining = { callId: string; identity: string; name: string };

/** Lets somebody into the room of the call, and nowhere else. */
export async function liveKitToken({ callId, identity, name }: Joining): Promise<string> {
  const { AccessToken } = await library();
  const { key, secret } = settings.liveKit;
  const token = new AccessToken(key, secret, { identity, name, ttl: TOKEN_LIFE });
  token.addGrant({
    room: callId,
    roomJoin: true,
    canPublish: true,
    canSubscribe: true,
    canPublishData: true,
    canUpdateOwnMetadata: true,
  });
  return await token.toJwt();
}

async function rooms() {
  const { RoomServiceClient } = await library();
  const { url, key, secret } = settings.liveKit;
  return new RoomServiceClient(url.replace(/^ws/, 'http'), key, secret);
}

/** Nobody waits for it: a room that is empty closes by itself. */
export function closeLiveKitRoom(callId: string): void {
  if (!hasLiveKit()) return;
  rooms()
    .then((its) => its.deleteRoom(callId))
    .catch((error: unknown) => console.error('The room of a call could not be closed.', error));
}

/** Somebody is out of the call without having left it themselves: their page must not go on listening. */
export function removeFromLiveKitRoom(callId: string, identity: string): void {
  if (!hasLiveKit()) return;
  for (const connection of ['', SCREEN_TRACK_SUFFIX, SOUND_TRACK_SUFFIX]) {
    rooms()
      .then((its) => its.removeParticipant(callId, identity + connection))
      // Most have one connection, and most of those are gone already.
      .catch(() => {});
  }
}
