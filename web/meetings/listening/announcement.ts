/** Says aloud that Sibbo listens. */
import { sibboNoticeSounds } from '#shared/vocabulary/presentations.ts';
import type { Voice } from '#web/calls/public/media-room.ts';
import { sleep } from '#web/foundation/sleep.ts';

/** What is heard in a call or a presentation, and how one speaks to everybody there. */
export type ListenRoom = {
  tracks: () => Voice[];
  /** Returns what ends it. */
  publishSound: (track: MediaStreamTrack) => Promise<() => void>;
};

type Kind = keyof typeof sibboNoticeSounds;

/** The others' pages need a moment before they hear a new track, and a little longer for its last word. */
const BEFORE_MS = 800;
const AFTER_MS = 400;
const MOST_LONGER_MS = 2000;

/** To everybody there, and on this device. Fails where they cannot have heard it. */
export async function playAnnouncementInRoom(room: ListenRoom, kind: Kind): Promise<void> {
  const context = new AudioContext();
  let unpublish = () => {};
  let track: MediaStreamTrack | undefined;
  try {
    if (context.state === 'suspended') await context.resume();
    const answer = await fetch(sibboNoticeSounds[kind], { cache: 'force-cache' });
    if (!answer.ok) throw new Error('notice_missing');
    const sound = await context.decodeAudioData(await answer.arrayBuffer());
    const destination = context.createMediaStreamDestination();
    [track] = destination.stream.getAudioTracks();
    if (!track) throw new Error('no_track');
    unpublish = await room.publishSound(track);
    await sleep(BEFORE_MS);
    const source = new AudioBufferSourceNode(context, { buffer: sound });
    source.connect(destination);
    source.connect(context.destination);
    const ended = new Promise((resolve) => {
      source.addEventListener('ended', resolve, { once: true });
    });
    source.start();
    await Promise.race([ended, sleep(sound.duration * 1000 + MOST_LONGER_MS)]);
    await sleep(AFTER_MS);
  } finally {
    unpublish();
    track?.stop();
    void context.close().catch(() => {});
  }
}

/** On this device alone, once, where the browser lets it. */
export function playSibboNotice(kind: Kind): void {
  new Audio(sibboNoticeSounds[kind]).play().catch(() => {});
}
