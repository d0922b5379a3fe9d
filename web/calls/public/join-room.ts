import type { CallLiveAccess } from '#shared/records/calls.ts';
import type { MediaRoom, RoomEvents } from './media-room.ts';

/** Fails when the room cannot be joined. */
export async function joinRoom({ url, token }: CallLiveAccess, events: RoomEvents): Promise<MediaRoom> {
  // Without a service of its own, the server only lets the pages find each other.
  if (url.startsWith('/')) {
    const { joinPeerRoom } = await import('../media/peers/peer-room.ts');
    return await joinPeerRoom(`${url}/${token}/signals`, events);
  }
  const { joinLiveKitRoom } = await import('../media/live-kit-room.ts');
  return await joinLiveKitRoom(url, token, events);
}
