/**
 * The page with which the server listens for a host whose device cannot. Nobody sees it. While the server is gone it listens on, for as
 * long as that may come back, and what it has heard lies on the disk until it was sent: by this page or the next one.
 */
import type { ServerListening } from '#shared/records/listening.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { joinRoom } from '#web/calls/public/join-room.ts';
import { type MediaRoom, voicesIn } from '#web/calls/public/media-room.ts';
import { createSounds } from '#web/calls/public/sounds.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { keptPieces } from '../../recorder/kept-sound.ts';
import type { ListenRoom } from '../announcement.ts';
import { createSibboListener } from '../listener.ts';
import { serverListenerApi } from '../queries.ts';
import { createListenQueue } from '../sound/sending.ts';

const AGAIN_AFTER_MS = 2000;
const LOOKS_EACH_MS = 15_000;
/** Without the server it stays for so long: while somebody is there, and once everybody has left. */
const ALONE_MS = { withPeople: 10 * MINUTE_MS, withNobody: MINUTE_MS };

const key = location.hash.slice(1);
const path = serverListenerApi.pathOf(key);
let room: MediaRoom | null = null;
let listenRoom: ListenRoom | null = null;
let stopListening = () => {};

/** Null where the server does not know this page any more. */
async function ask(): Promise<ServerListening | null> {
  for (;;) {
    try {
      return await serverListenerApi.open(key);
    } catch (error) {
      if (wasRefused(error)) return null;
    }
    await sleep(AGAIN_AFTER_MS);
  }
}

async function join(live: NonNullable<ServerListening['live']>): Promise<void> {
  const sounds = createSounds(() => {});
  const joined = await joinRoom(live, {
    onChange: () => room && sounds.follow(room.people()),
    onLost: () => {
      sounds.close();
      room = null;
      listenRoom = null;
      void joinAgain();
    },
    onData: () => {},
    onReach: () => {},
  });
  room = joined;
  listenRoom = listenRoomOf(joined);
  sounds.follow(joined.people());
}

/** Only the line was lost, or it is over: then there is no room any more. */
async function joinAgain(): Promise<void> {
  await sleep(AGAIN_AFTER_MS);
  const { live = null } = (await ask()) ?? {};
  if (live) await join(live).catch(joinAgain);
}

const listenRoomOf = (its: MediaRoom): ListenRoom => ({
  tracks: () => voicesIn(its.people().filter(({ isLocal }) => !isLocal)),
  publishSound: async (track) => {
    await its.publish('announcement', track);
    return () => void its.unpublish('announcement').catch(() => {});
  },
});

/** What a page before this one has heard and not sent. */
async function sendKept(meetingId: string): Promise<void> {
  const queue = createListenQueue({ onSent: () => {} });
  for (const { heard, ...piece } of await keptPieces(meetingId))
    if (heard) queue.sendKept({ ...piece, heard: { ...heard, path } });
  await queue.finished();
}

async function listenIn(meetingId: string, live: NonNullable<ServerListening['live']>): Promise<void> {
  await join(live).catch(joinAgain);
  const over = Promise.withResolvers<void>();
  const listener = createSibboListener({
    path,
    meetingId,
    room: () => listenRoom,
    onStatus: (status) => {
      if (status === 'stopped' || status === 'failed') over.resolve();
    },
  });
  stopListening = listener.stop;
  await over.promise;
  await listener.finished();
}

async function leaveWithoutServer(): Promise<void> {
  for (let alone = 0; alone < (room ? ALONE_MS.withPeople : ALONE_MS.withNobody); ) {
    await sleep(LOOKS_EACH_MS);
    const isThere = await fetch('/listener.html', { method: 'HEAD', cache: 'no-store' }).then(
      () => true,
      () => false,
    );
    alone = isThere ? 0 : alone + LOOKS_EACH_MS;
  }
  stopListening();
  // Once all of it is written.
  await keptPieces();
  window.close();
}

void leaveWithoutServer();
const asked = await ask();
if (asked) {
  const { meetingId, live } = asked;
  // What is said now does not wait for it.
  await Promise.all([sendKept(meetingId), live && listenIn(meetingId, live)]);
  await serverListenerApi.done(key).catch(() => {});
}
window.close();
