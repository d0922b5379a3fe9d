/** A LiveKit server, where the settings name one: it carries the calls of larger teams. */
import { settings } from '#server/core/settings.ts';

/** A call may take a day; whoever comes back joins anew. */
const TOKEN_LIFE = '24h';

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

/** Nobody waits for it: a room that is empty closes by itself. */
export function closeLiveKitRoom(callId: string): void {
  if (!hasLiveKit()) return;
  const close = async () => {
    const { RoomServiceClient } = await library();
    const { url, key, secret } = settings.liveKit;
    await new RoomServiceClient(url.replace(/^ws/, 'http'), key, secret).deleteRoom(callId);
  };
  close().catch((error: unknown) => console.error('The room of a call could not be closed.', error));
}
