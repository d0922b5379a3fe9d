/**
 * The small interface between what people do with sound and picture and whatever carries them: from page to page, or a
 * LiveKit server. Who shows and hears what, in which quality, and what is repaired, stands above it.
 */
import { SCREEN_TRACK_SUFFIX } from '#shared/vocabulary/calls.ts';
import { sibboIdentity } from '#shared/vocabulary/meetings.ts';

/** `announcement`: a sound that the app itself plays to everybody. */
export const TRACK_SOURCES = ['microphone', 'camera', 'screen', 'announcement'] as const;
export type TrackSource = (typeof TRACK_SOURCES)[number];

/** A media service drops longer ones without a word. */
export const MOST_SENT_BYTES = 14_000;

export type Size = { width: number; height: number };

export type RoomTrack = {
  /** Another one for each new track. */
  id: string;
  /** Muted ones stay, and nothing comes. */
  isOn: boolean;
  /** Null until it arrives. */
  media: MediaStreamTrack | null;
};

export type RoomPerson = {
  identity: string;
  name: string;
  isLocal: boolean;
  isSpeaking: boolean;
  /** Whether they may send sound and picture, or only follow. */
  mayPublish: boolean;
  attributes: Readonly<Record<string, string>>;
  tracks: Readonly<Partial<Record<TrackSource, RoomTrack>>>;
};

/** How a picture is sent. */
export type Sending = {
  /** At most, in bits a second. */
  bitrate: number;
  frameRate: number;
  /** Its larger side at most. */
  largestSide: number;
  /** Lines of the smaller copies, for those who show it small; a way that makes one for each person needs none. */
  layers: readonly (180 | 360 | 720)[];
  codec: 'h264' | 'vp8';
  /** What stays when there is too little of everything. */
  keeps: 'resolution' | 'balance';
};

export type MediaRoom = {
  /** Who is there, oneself first. */
  people: () => readonly RoomPerson[];
  /** Whether what somebody else says comes here right now; null when they are not in the room. */
  hears: (identity: string) => boolean | null;
  /** Takes the place of what was sent from there before. Pictures need `how`. */
  publish: (source: TrackSource, media: MediaStreamTrack, how?: Sending) => Promise<void>;
  /** The same picture, sent in another way. */
  adjust: (source: TrackSource, how: Sending) => Promise<void>;
  /** Another camera or microphone, without anybody noticing. */
  replace: (source: TrackSource, media: MediaStreamTrack) => Promise<void>;
  turn: (source: TrackSource, isOn: boolean) => Promise<void>;
  unpublish: (source: TrackSource) => Promise<void>;
  /** How large somebody's picture is shown here, in real pixels. What nobody shows (null) is not sent. */
  watch: (identity: string, source: TrackSource, size: Size | null) => void;
  /** A track of somebody else does not come any more: asks for it anew. */
  renew: (identity: string, source: TrackSource) => void;
  /**
   * Bytes for everybody, or for some, `MOST_SENT_BYTES` at most. Reliable ones arrive in their order; lossy ones are fast, and
   * late ones are left out.
   */
  send: (topic: string, bytes: Uint8Array, options: { reliable: boolean; to?: readonly string[] }) => void;
  /** What everybody may know of oneself. */
  setAttributes: (attributes: Readonly<Record<string, string>>) => Promise<void>;
  /** What the browser measures of a track, once for each connection that carries it. */
  stats: (identity: string, source: TrackSource) => Promise<readonly RTCStatsReport[]>;
  /** Nothing is heard of it afterwards. */
  close: () => void;
};

export type RoomEvents = {
  /** Whatever `people` answers may be different now. */
  onChange: () => void;
  /** Once: `moved` to another device of the person, `ended` for everybody, or the connection is `lost`. */
  onLost: (why: 'moved' | 'ended' | 'lost') => void;
  onData: (from: string, topic: string, bytes: Uint8Array) => void;
  /** From now on `send` reaches them. What was sent before may be lost, also when they had been reached already. */
  onReach: (identity: string) => void;
};

export type Voice = Pick<RoomPerson, 'identity' | 'name'> & { track: MediaStreamTrack };

/** Everybody's microphone, for the assistant, which listens to each of them. */
export const voicesIn = (people: readonly RoomPerson[]): Voice[] =>
  people.flatMap(({ identity, name, tracks: { microphone } }) =>
    microphone?.media && identity !== sibboIdentity && !identity.endsWith(SCREEN_TRACK_SUFFIX)
      ? [{ identity, name, track: microphone.media }]
      : [],
  );
