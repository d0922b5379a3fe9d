/** Notices pictures that stand still, one's own and the others', and gets them going again. */
import type { MediaRoom } from '../public/media-room.ts';
import type { Camera } from './camera.ts';
import type { ShownVideos } from './shown-videos.ts';
import { createStallTracker, type StallTracker } from './stall-tracker.ts';

/**
 * Also the shortest time in which a still picture can be noticed, as counts are compared from one
 * look to the next.
 */
const LOOK_EVERY_MS = 3000;
/** A camera that the browser has taken away needs less proof than one that stands still. */
const TAKEN_AWAY_MS = 2500;

/**
 * The counts of the last look at one incoming track. `frames` is null when the reports gave no
 * number of decoded frames.
 */
type Seen = { tracker: StallTracker; bytes: number; frames: number | null };

type Watched = {
  room: MediaRoom;
  camera: Camera;
  videos: Pick<ShownVideos, 'isShown'>;
  revive: () => void;
};

/** Returns what ends it. */
export function watchVideos({ room, camera, videos, revive }: Watched): () => void {
  let frames: number | null = null;
  const incoming = new Map<string, Seen>();

  // Compares the camera's frame count with that of the look before. A hidden page or a camera that
  // is off pauses the tracker and forgets the count, so time spent that way is not taken for a
  // stall.
  async function lookAtCamera(): Promise<void> {
    const { tracker } = camera;
    if (!camera.isOn() || document.visibilityState !== 'visible') {
      tracker.pause();
      frames = null;
      return;
    }
    // The count is dropped here too, so the first look after the camera is well again only sets a
    // new starting point.
    if (!camera.isWell()) {
      frames = null;
      if (tracker.check(false, TAKEN_AWAY_MS)) revive();
      return;
    }
    const own = room.people().find(({ isLocal }) => isLocal)?.identity ?? '';
    const now = sumOf(await room.stats(own, 'camera'), 'media-source', 'frames');
    const before = frames;
    frames = now;
    // While one is alone nothing is sent, and nobody can tell.
    if (now === null || before === null) return;
    if (tracker.check(now !== before)) await camera.restart();
  }

  async function lookAtOthers(): Promise<void> {
    const pictures = room.people().flatMap(({ isLocal, identity, tracks }) =>
      isLocal
        ? []
        : (['camera', 'screen'] as const).flatMap((source) => {
            const track = tracks[source];
            return track ? [{ identity, source, track }] : [];
          }),
    );
    const ids = new Set(pictures.map(({ track }) => track.id));
    // Tracks that have left the room lose their counts, or the map would grow for as long as the
    // call lasts.
    for (const id of incoming.keys()) if (!ids.has(id)) incoming.delete(id);
    await Promise.all(
      pictures.map(async ({ identity, source, track }) => {
        const seen = incoming.get(track.id);
        const isLookedAt =
          document.visibilityState === 'visible' && track.isOn && videos.isShown(identity, source);
        if (!isLookedAt) {
          seen?.tracker.pause();
          return;
        }
        const reports = await room.stats(identity, source);
        const bytes = sumOf(reports, 'inbound-rtp', 'bytesReceived') ?? 0;
        const decoded = sumOf(reports, 'inbound-rtp', 'framesDecoded');
        const tracker = seen?.tracker ?? createStallTracker();
        incoming.set(track.id, { tracker, bytes, frames: decoded });
        // The first look has nothing to compare with and only stores the counts.
        if (!seen) return;
        // Bytes alone are not enough: if they go from 1,000 to 5,000 while decoded frames stay at
        // 90, the picture stands still. Where either frame count is unknown, the bytes decide.
        const hasFrames = decoded === null || seen.frames === null || decoded !== seen.frames;
        if (tracker.check(bytes !== seen.bytes && hasFrames)) room.renew(identity, source);
      }),
    );
  }

  const timer = setInterval(() => {
    // Each look swallows its own failure, so one that fails neither stops the other nor the timer.
    void lookAtCamera().catch(() => {});
    void lookAtOthers().catch(() => {});
  }, LOOK_EVERY_MS);
  return () => clearInterval(timer);
}

/**
 * Adds up one number over the video rows of all reports. Null means that no row had it, which
 * callers must tell apart from a count of 0.
 */
function sumOf(reports: readonly RTCStatsReport[], type: string, name: string): number | null {
  const values = reports.flatMap((report) =>
    [...report.values()].flatMap((row: Record<string, unknown>) =>
      row.type === type && row.kind === 'video' && typeof row[name] === 'number' ? row[name] : [],
    ),
  );
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) : null;
}
