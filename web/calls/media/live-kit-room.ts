/** A room of a LiveKit server. Its library is large and comes only where the settings name such a server. */
import {
  ConnectionQuality,
  ConnectionState,
  DisconnectReason,
  type LocalTrackPublication,
  type Participant,
  RemoteTrackPublication,
  Room,
  RoomEvent,
  setLogLevel,
  Track,
  type TrackPublishOptions,
  VideoPreset,
} from 'livekit-client';
import {
  type MediaRoom,
  type RoomEvents,
  type RoomPerson,
  type Sending,
  TRACK_SOURCES,
  type TrackSource,
} from '../public/media-room.ts';

/**
 * An announcement travels in the place of screen sound, since the library has no source of its own
 * for it. Both directions look tracks up through this table.
 */
const SOURCES: Record<TrackSource, Track.Source> = {
  microphone: Track.Source.Microphone,
  camera: Track.Source.Camera,
  screen: Track.Source.ScreenShare,
  announcement: Track.Source.ScreenShareAudio,
};
/** What smaller copies need, by their lines. */
const LAYERS = {
  180: new VideoPreset(320, 180, 160_000, 20),
  360: new VideoPreset(640, 360, 450_000, 20),
  720: new VideoPreset(1280, 720, 1_700_000, 30),
};
/** What the assistant's page looks for. */
const ANNOUNCEMENT = 'sibbo-notice';
const RENEW_MS = 400;
/** A camera rarely gives exactly what it was asked for. */
const CLOSE_ENOUGH = 0.05;

/**
 * Reasons that are not listed here count as 'lost'.
 */
const LOSSES: { [Reason in DisconnectReason]?: Parameters<RoomEvents['onLost']>[0] } = {
  [DisconnectReason.DUPLICATE_IDENTITY]: 'moved',
  [DisconnectReason.ROOM_DELETED]: 'ended',
};

export async function joinLiveKitRoom(
  url: string,
  token: string,
  { onChange, onLost, onData, onReach }: RoomEvents,
): Promise<MediaRoom> {
  // Two connections for each page, which every server knows. What is shown, and how large, is decided above.
  const room = new Room({ dynacast: true, singlePeerConnection: false, stopLocalTrackOnUnpublish: false });
  // Set by close() and by a lost connection. From then on no event reaches the caller, though the
  // library may still send some.
  let isClosed = false;
  setLogLevel('warn');

  const changes = [
    RoomEvent.ParticipantConnected,
    RoomEvent.ParticipantDisconnected,
    RoomEvent.TrackMuted,
    RoomEvent.TrackUnmuted,
    RoomEvent.TrackPublished,
    RoomEvent.TrackUnpublished,
    RoomEvent.TrackSubscribed,
    RoomEvent.TrackUnsubscribed,
    RoomEvent.LocalTrackPublished,
    RoomEvent.LocalTrackUnpublished,
    RoomEvent.ActiveSpeakersChanged,
    RoomEvent.ParticipantAttributesChanged,
    RoomEvent.ParticipantNameChanged,
    RoomEvent.ParticipantPermissionsChanged,
  ] as const;
  for (const change of changes) room.on(change, () => isClosed || onChange());
  // Data without a sender or a topic cannot be assigned to anybody and is dropped.
  room.on(RoomEvent.DataReceived, (bytes, from, _kind, topic) => {
    if (from && topic && !isClosed) onData(from.identity, topic, bytes);
  });
  room.on(RoomEvent.ParticipantConnected, (participant) => {
    void participant.waitUntilActive().then(() => isClosed || onReach(participant.identity));
  });
  // The service itself repeats nothing that was said while the line was broken.
  room.on(RoomEvent.Reconnected, () => {
    for (const identity of isClosed ? [] : room.remoteParticipants.keys()) onReach(identity);
  });
  // The listeners above are set before this, so nothing that happens while connecting is missed.
  // The one for disconnecting comes after it, so a failed first connection only rejects and does
  // not also call onLost.
  await room.connect(url, token);
  room.on(RoomEvent.Disconnected, (reason) => {
    if (isClosed) return;
    isClosed = true;
    onLost(reason === undefined ? 'lost' : (LOSSES[reason] ?? 'lost'));
  });

  const self = room.localParticipant;
  // The end of the queue of reliable messages. Each link catches its own failure, so one that
  // fails does not block those behind it.
  let sending = Promise.resolve();
  const own = (source: TrackSource): LocalTrackPublication | undefined =>
    self.getTrackPublication(SOURCES[source]);
  const theirs = (identity: string, source: TrackSource): RemoteTrackPublication | undefined => {
    const publication = room.remoteParticipants.get(identity)?.getTrackPublication(SOURCES[source]);
    return publication instanceof RemoteTrackPublication ? publication : undefined;
  };
  const unpublish = async (source: TrackSource) => {
    const track = own(source)?.track;
    // False leaves the media track running: it belongs to whoever captured it, who may publish it
    // again.
    if (track) await self.unpublishTrack(track, false);
  };

  return {
    people: () => [self, ...room.remoteParticipants.values()].map(personOf),
    // Null means that nobody of that identity is here. False means that the person is here but cut
    // off, or that our own connection is down.
    hears: (identity) => {
      const person = room.remoteParticipants.get(identity);
      if (!person) return null;
      // Whose own line breaks stays in the room for a while.
      const isCutOff = person.connectionQuality === ConnectionQuality.Lost;
      return room.state === ConnectionState.Connected && !isCutOff;
    },
    publish: async (source, media, how) => {
      // Keeps each source to one publication, so that own() finds the new one.
      await unpublish(source);
      await self.publishTrack(media, { source: SOURCES[source], ...optionsFor(source, how) });
    },
    adjust: async (source, how) => {
      const track = own(source)?.track;
      // Changes the running encoding without publishing anew, and does nothing before there is a
      // sender.
      if (track?.sender) await encode(track.sender, track.mediaStreamTrack, how);
    },
    replace: async (source, media) => {
      await own(source)?.track?.replaceTrack(media, true);
    },
    turn: async (source, isOn) => {
      const publication = own(source);
      await (isOn ? publication?.unmute() : publication?.mute());
    },
    unpublish,
    // Without a size the server stops sending the picture, though the subscription stays. With
    // one, it can choose the copy that fits.
    watch: (identity, source, size) => {
      const publication = theirs(identity, source);
      publication?.setEnabled(size !== null);
      if (size) publication?.setVideoDimensions(size);
    },
    renew: (identity, source) => {
      theirs(identity, source)?.setSubscribed(false);
      // Looked up again after the pause, because the publication may have been replaced or gone by
      // then.
      setTimeout(() => theirs(identity, source)?.setSubscribed(true), RENEW_MS);
    },
    send: (topic, bytes, { reliable, to }) => {
      const destinationIdentities = to && [...to];
      const publish = () =>
        self.publishData(new Uint8Array(bytes), { topic, reliable, destinationIdentities }).catch(() => {});
      // One after the other: while much is on its way, what comes later must not overtake it.
      if (reliable) sending = sending.then(publish);
      else void publish();
    },
    setAttributes: (attributes) => self.setAttributes(attributes),
    stats: async (identity, source) => {
      const track = identity === self.identity ? own(source)?.track : theirs(identity, source)?.track;
      const report = await track?.getRTCStatsReport();
      return report ? [report] : [];
    },
    close: () => {
      // Set before disconnecting, so that our own leaving is not reported through onLost.
      isClosed = true;
      void room.disconnect(false);
    },
  };
}

function personOf(participant: Participant): RoomPerson {
  const { identity, name = '', isLocal, isSpeaking, attributes, permissions } = participant;
  return {
    identity,
    name,
    isLocal,
    isSpeaking,
    mayPublish: permissions?.canPublish ?? true,
    attributes,
    tracks: Object.fromEntries(
      TRACK_SOURCES.flatMap((source) => {
        const publication = participant.getTrackPublication(SOURCES[source]);
        // A source that is not published is left out of the tracks altogether. One that is
        // published but not subscribed to is there with null as its media.
        if (!publication) return [];
        const { trackSid: id, isMuted, track } = publication;
        return [[source, { id, isOn: !isMuted, media: track?.mediaStreamTrack ?? null }]];
      }),
    ),
  };
}

function optionsFor(source: TrackSource, how: Sending | undefined): TrackPublishOptions {
  // What the app announces is heard from its first word.
  if (source === 'announcement') return { dtx: false, name: ANNOUNCEMENT };
  // Without a description, as sound may come, the library's own defaults apply.
  if (!how) return {};
  const encoding = { maxBitrate: how.bitrate, maxFramerate: how.frameRate };
  return {
    videoCodec: how.codec,
    videoEncoding: encoding,
    screenShareEncoding: encoding,
    simulcast: how.layers.length > 0,
    videoSimulcastLayers: how.layers.map((lines) => LAYERS[lines]),
    screenShareSimulcastLayers: [],
    degradationPreference: how.keeps === 'resolution' ? 'maintain-resolution' : 'balanced',
  };
}

/** Sends a picture that is underway in another way: its largest copy in the size that is wanted, all of them as often. */
async function encode(sender: RTCRtpSender, media: MediaStreamTrack, how: Sending): Promise<void> {
  // The browser accepts only parameters that were just read from the same sender, so they are
  // changed in place and handed back.
  const parameters = sender.getParameters();
  const { width = 0, height = 0 } = media.getSettings();
  const scaleOf = ({ scaleResolutionDownBy = 1 }: RTCRtpEncodingParameters) => scaleResolutionDownBy;
  // The sorted array is a copy, since setParameters refuses encodings in another order. Its
  // entries are still the same objects, so changes to the largest reach the parameters.
  const largest = parameters.encodings.toSorted((one, other) => scaleOf(one) - scaleOf(other))[0];
  if (!largest) return;
  // A capture of 1280 by 720 with a largest side of 640 gives 1280 / 640 = 2. A smaller capture
  // stays at 1, because browsers reject factors below that.
  const scale = Math.max(1, Math.max(width, height) / how.largestSide);
  // With 1300 instead of 1280 the scale is about 1.016, and a copy that is sent at 1 is left
  // alone.
  if (Math.abs(scaleOf(largest) - scale) > CLOSE_ENOUGH) largest.scaleResolutionDownBy = scale;
  // Only the largest copy gets this rate, the smaller ones keep theirs.
  largest.maxBitrate = how.bitrate;
  for (const encoding of parameters.encodings) encoding.maxFramerate = how.frameRate;
  await sender.setParameters(parameters);
}
