/** The sound and the picture of one call on this page. It lives as long as its connection: a new one begins anew. */
import type { CallLiveAccess } from '#shared/records/calls.ts';
import { CALL_MARKS_KEY, SCREEN_TRACK_SUFFIX, type VideoQuality } from '#shared/vocabulary/calls.ts';
import type { CallPerson } from '#web/foundation/call-state.ts';
import { joinRoom } from '../public/join-room.ts';
import { type RoomEvents, type RoomPerson, voicesIn } from '../public/media-room.ts';
import { createMicrophone } from '../public/microphone.ts';
import { createSounds } from '../public/sounds.ts';
import { createCamera } from './camera.ts';
import { captureScreen, listDevices } from './capture.ts';
import { peopleIn } from './people.ts';
import { createShownVideos } from './shown-videos.ts';
import { incomingFacts, outgoingFacts, type StatsRow, type VideoFacts } from './video-facts.ts';
import { type HeatStep, remoteVideoMode, videoProfile } from './video-quality.ts';
import { watchVideos } from './watchdogs.ts';

export type CallMediaOptions = CallLiveAccess & {
  /** A phone itself carries the sound: this page neither sends nor plays any. */
  nativeAudio?: boolean;
  phone: boolean;
  quality: VideoQuality;
  /**
   * Has no effect on a phone at the start, where the camera is always created without it.
   */
  sharp: boolean;
  /** The devices that the person chose. */
  camera?: string | undefined;
  mic?: string | undefined;
  /** `people` may answer something else. */
  onChange: () => void;
  onLost: RoomEvents['onLost'];
  onAudioBlocked: (isBlocked: boolean) => void;
  /** The person ended it outside of the page. */
  onScreenShareEnded: () => void;
  /** What the presenter draws. */
  onData: (from: string, bytes: Uint8Array) => void;
  onReach: RoomEvents['onReach'];
};

/** What passed over the line so far. Null where nothing can be known. */
export type SoundStats = {
  micOn: boolean;
  sent: number | null;
  /** How many others have their microphone on. */
  others: number;
  /**
   * Counts packets of sound, added up over all the others whose microphone is on.
   */
  received: number | null;
};

export type CallMedia = Awaited<ReturnType<typeof connectCall>>;

const SCREEN_SENDING = {
  bitrate: 2_500_000,
  frameRate: 15,
  largestSide: 1920,
  layers: [],
  codec: 'vp8',
  keeps: 'resolution',
} as const;

/** Fails when the room cannot be joined. */
export async function connectCall({ nativeAudio = false, phone, ...options }: CallMediaOptions) {
  // Set once in `release` and never taken back. Callbacks and awaited work can still arrive after
  // the end, so nearly everything below looks at it first.
  let isClosed = false;
  // The room may report changes while `joinRoom` is still running. `room` is not assigned then,
  // and reading it in `changed` would throw, so those reports are dropped.
  let isJoined = false;
  const sounds = createSounds(options.onAudioBlocked);
  const changed = () => {
    if (isClosed) return;
    if (!nativeAudio) sounds.follow(room.people());
    options.onChange();
  };
  const room = await joinRoom(options, {
    onChange: () => isJoined && changed(),
    onLost: (why) => {
      // When this side has closed the call, a loss reported afterwards is not passed on. Otherwise
      // everything is released before the owner hears of it, so `people` already answers an empty
      // list by then.
      if (isClosed) return;
      release();
      options.onLost(why);
    },
    onData: (from, topic, bytes) => {
      // Data under any other topic is dropped.
      if (topic === CALL_MARKS_KEY && !isClosed) options.onData(from, bytes);
    },
    onReach: (identity) => {
      if (!isClosed) options.onReach(identity);
    },
  });
  isJoined = true;

  const videos = createShownVideos(room, { phone, density: videoProfile(phone).pixelDensity });
  const microphone = createMicrophone(room, { deviceId: options.mic, onChange: changed });
  const camera = createCamera(room, {
    phone,
    quality: options.quality,
    sharp: options.sharp && !phone,
    deviceId: options.camera,
    onChange: changed,
    onCameBack: () => void revive(),
  });
  // The watcher and the camera's `onCameBack` both lead to the same `revive`, which lets only one
  // run go on at a time.
  const stopWatching = watchVideos({ room, camera, videos, revive: () => void revive() });
  let screen: MediaStreamTrack | null = null;
  let heat: HeatStep = 0;
  let reviving = false;
  // Outlives a single reading: the same map goes into every call of `outgoingFacts` and
  // `incomingFacts` for as long as the connection lasts.
  const earlierRows = new Map<string, StatsRow>();

  const personWith = (identity: string): RoomPerson | undefined =>
    room.people().find((person) => person.identity === identity);
  const ownIdentity = () => room.people().find(({ isLocal }) => isLocal)?.identity ?? '';

  /** The page was out of sight, where phones and browsers stop what they like. */
  async function revive(): Promise<void> {
    // A second call during a run returns at once and does not wait for the first to finish.
    if (isClosed || reviving) return;
    reviving = true;
    try {
      await camera.revive();
      videos.replay();
      if (!nativeAudio) await microphone.revive();
      changed();
    } finally {
      // If a step throws, the ones after it are skipped, but the flag must still be cleared or no
      // later attempt would run.
      reviving = false;
    }
  }

  async function stopScreen(): Promise<void> {
    screen?.stop();
    // Cleared before the wait, so that an `ended` event arriving meanwhile finds another value in
    // `screen` and is ignored.
    screen = null;
    await room.unpublish('screen');
  }

  // Shared by both ways out, a lost line and `close`. Each checks `isClosed` before calling it, so
  // it runs once. It stops the local devices and sounds but leaves the room itself to `close`.
  function release(): void {
    isClosed = true;
    stopWatching();
    sounds.close();
    microphone.close();
    camera.close();
    screen?.stop();
  }

  // Makes up for the changes dropped while joining: the sounds of people already in the room are
  // taken up here.
  changed();
  return {
    /** Fails when the person does not let the page use it, or there is none. */
    setMic: async (on: boolean) => {
      // Where the phone carries the sound, this quietly does nothing.
      if (!nativeAudio && !isClosed) await microphone.turn(on);
    },
    /** Fails with a `CameraError`. */
    setCamera: async (on: boolean, { deviceId }: { deviceId?: string | undefined } = {}) => {
      if (isClosed) return;
      if (on) await camera.turnOn(deviceId);
      else await camera.turnOff();
    },
    setSharp: (on: boolean) => camera.setSharp(on),
    setQuality: (quality: VideoQuality) => camera.setQuality(quality),
    setHeatStep: async (step: HeatStep) => {
      if (step === heat || isClosed) return;
      heat = step;
      // Only a phone changes how it shows the others. The owner has to be told, because `people`
      // depends on whether that mode is `paused`.
      if (phone && videos.setMode(remoteVideoMode(step))) changed();
      await camera.setHeatStep(step);
    },
    revive,
    videoFacts: async (): Promise<VideoFacts | null> => {
      if (isClosed) return null;
      const rowsOf = async (identity: string) =>
        (await room.stats(identity, 'camera')).map(
          (report) => new Map([...report.entries()] as [string, StatsRow][]),
        );
      // Only the first report of the own camera is used. With the camera off there is none, and
      // `out` becomes null.
      const [sent] = camera.isOn() ? await rowsOf(ownIdentity()) : [];
      const others = room.people().filter(({ isLocal, tracks }) => !isLocal && tracks.camera?.isOn);
      const received = (await Promise.all(others.map(({ identity }) => rowsOf(identity)))).flat();
      const out = sent ? outgoingFacts(sent, earlierRows) : null;
      const incoming = received.flatMap((rows) => incomingFacts(rows, earlierRows));
      // With the own camera off and no other camera on, the answer is null and not an empty set of
      // facts.
      return out || incoming.length > 0 ? { out, in: incoming } : null;
    },
    /** Answers whether it is as wished. */
    setBlur: (on: boolean): Promise<boolean> => (isClosed ? Promise.resolve(false) : camera.setBlur(on)),
    devices: listDevices,
    switchDevice: async (kind: 'videoinput' | 'audioinput', id: string) => {
      if (isClosed) return;
      if (kind === 'videoinput') await camera.switchTo(id);
      else await microphone.switchTo(id);
    },
    setScreenShare: async (on: boolean) => {
      if (isClosed) return;
      // An earlier share is taken down first even when a new one is wanted, so there is never more
      // than one.
      await stopScreen();
      if (on) {
        const captured = await captureScreen();
        // The call may end while the person is still choosing a screen. `release` could not know
        // of this track, so it has to be stopped here or the capture would go on.
        if (isClosed) {
          captured.stop();
          return;
        }
        screen = captured;
        captured.addEventListener('ended', () => {
          // A track that has since been replaced or stopped must not take down the current share.
          if (screen !== captured || isClosed) return;
          void stopScreen().then(options.onScreenShareEnded);
        });
        await room.publish('screen', captured, SCREEN_SENDING);
      }
      changed();
    },
    /** Shows somebody's screen in the element. Returns what takes it away again. */
    attachScreen: (identity: string, element: HTMLVideoElement): (() => void) => {
      // A screen may be shared under the person's own identity or under that identity with the
      // suffix. Both are looked up, those not in the room fall away, and the first whose screen is
      // on is shown.
      const people = [identity, identity + SCREEN_TRACK_SUFFIX].flatMap((id) => personWith(id) ?? []);
      const person = people.find(({ tracks }) => tracks.screen?.isOn);
      // With nothing to show, the caller still gets a function, so it can clean up without
      // checking.
      return person && !isClosed ? videos.show(person, 'screen', element) : () => {};
    },
    flipCamera: () => camera.flip(),
    people: (): CallPerson[] => (isClosed ? [] : peopleIn(room.people(), videos.mode() !== 'paused')),
    attachVideo: (identity: string, element: HTMLVideoElement): (() => void) => {
      const person = personWith(identity);
      return person && !isClosed ? videos.show(person, 'camera', element) : () => {};
    },
    /** For the assistant that listens. */
    listenTracks: () => (isClosed || nativeAudio ? [] : voicesIn(room.people())),
    /** Plays a sound to everybody. Returns what ends that, and leaves the track as it is. */
    publishSound: async (track: MediaStreamTrack): Promise<() => void> => {
      // Fails loudly, unlike most methods here, which do nothing after the end.
      if (isClosed) throw new Error('Nobody would hear it.');
      await room.publish('announcement', track);
      return () => void room.unpublish('announcement');
    },
    sendData: (bytes: Uint8Array, to: { reliable: boolean; to?: readonly string[] }) => {
      if (!isClosed) room.send(CALL_MARKS_KEY, bytes, to);
    },
    canPlayAudio: () => nativeAudio || sounds.canPlay(),
    restartMic: () => microphone.restart(),
    markMic: (on: boolean) => {
      // Told again at the next change.
      if (!isClosed) room.setAttributes({ mic: on ? '1' : '0' }).catch(() => {});
    },
    /** After the person has touched the page. */
    startAudio: async () => {
      if (!nativeAudio && !isClosed) await sounds.start();
    },
    soundStats: async (): Promise<SoundStats | null> => {
      if (nativeAudio || isClosed) return null;
      const people = room.people();
      // Picks one counter out of every report, from rows of the kind `audio` where it is a number.
      // Other rows add nothing, not even a zero.
      const packets = async (identity: string, name: string) =>
        (await room.stats(identity, 'microphone')).flatMap((report) =>
          [...report.values()].flatMap((row: Record<string, unknown>) =>
            typeof row[name] === 'number' && row.kind === 'audio' ? row[name] : [],
          ),
        );
      // A screen that takes part under its own suffixed identity is not counted as another person
      // with a microphone.
      const others = people.filter(
        ({ isLocal, identity, tracks }) =>
          !isLocal && !identity.endsWith(SCREEN_TRACK_SUFFIX) && tracks.microphone?.isOn,
      );
      // Keeps "nothing known" apart from "nothing came through": [120, 80] gives 200, [0] gives 0
      // and [] gives null.
      const sum = (counts: number[]) =>
        counts.length > 0 ? counts.reduce((total, count) => total + count, 0) : null;
      // Read once before the waiting below, so that `micOn` and `sent` in one answer agree even if
      // the microphone is switched meanwhile.
      const micOn = microphone.isOn();
      const received = await Promise.all(others.map(({ identity }) => packets(identity, 'packetsReceived')));
      return {
        micOn,
        sent: micOn ? sum(await packets(ownIdentity(), 'packetsSent')) : null,
        others: others.length,
        received: sum(received.flat()),
      };
    },
    close: () => {
      // Closing twice, or after the line was lost, does nothing.
      if (isClosed) return;
      release();
      room.close();
    },
  };
}
