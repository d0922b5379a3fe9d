/** The page with which the server listens for a host whose device cannot. Nobody sees it. */
import type { ServerListening } from '#shared/records/listening.ts';
import { joinRoom, type MediaRoom, voicesIn } from '#web/calls/public/media-room.ts';
import { createSounds } from '#web/calls/public/sounds.ts';
import { wasRefused } from '#web/foundation/api.ts';
import type { ListenRoom } from '../announcement.ts';
import { createSibboListener } from '../listener.ts';
import { serverListenerApi } from '../queries.ts';

const AGAIN_AFTER_MS = 2000;

const key = location.hash.slice(1);
let room: MediaRoom | null = null;
let listenRoom: ListenRoom | null = null;

async function join({ live }: Pick<ServerListening, 'live'>): Promise<void> {
  const sounds = createSounds(() => {});
  const joined = await joinRoom(live, {
    onChange: () => room && sounds.follow(room.people()),
    onLost: () => {
      sounds.close();
      room = null;
      listenRoom = null;
      joinLater();
    },
    onData: () => {},
    onReach: () => {},
  });
  room = joined;
  listenRoom = listenRoomOf(joined);
  sounds.follow(joined.people());
}

/** Only the line was lost, or it is over: then the server refuses. */
function joinLater(): void {
  setTimeout(() => {
    serverListenerApi
      .open(key)
      .then(join)
      .catch((error: unknown) => {
        if (!wasRefused(error)) joinLater();
      });
  }, AGAIN_AFTER_MS);
}

const listenRoomOf = (its: MediaRoom): ListenRoom => ({
  tracks: () => voicesIn(its.people().filter(({ isLocal }) => !isLocal)),
  publishSound: async (track) => {
    await its.publish('announcement', track);
    return () => void its.unpublish('announcement').catch(() => {});
  },
});

const { meetingId, live } = await serverListenerApi.open(key);
await join({ live }).catch(joinLater);
const listener = createSibboListener({
  path: serverListenerApi.pathOf(key),
  meetingId,
  room: () => listenRoom,
  onStatus: (status) => {
    if (status !== 'stopped' && status !== 'failed') return;
    // A server that was killed and is there again knows this page no more: then it leaves the room by itself.
    void listener
      .finished()
      .then(() => serverListenerApi.done(key))
      .catch(() => location.replace('about:blank'));
  },
});
