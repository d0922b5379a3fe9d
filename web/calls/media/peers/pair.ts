/**
 * The connection with one other page. It is negotiated once, with fixed places for everything that people may ever send:
 * what comes and goes later only fills them. The page that came later offers, and tries anew when the connection fails.
 */
import type { IceServer, RoomPlace, RoomSignal } from '#shared/records/media-rooms.ts';
import { type Sending, type Size, TRACK_SOURCES, type TrackSource } from '../../public/media-room.ts';
import { encodingFor } from './encoding.ts';
import { type Message, type PageState, readMessage } from './messages.ts';

/** What it sends. */
export type Outgoing = { media: MediaStreamTrack; isOn: boolean; how?: Sending };

export type Pair = {
  place: RoomPlace;
  /** Null before the other page has told of itself. */
  state: () => PageState | null;
  isConnected: () => boolean;
  hear: (signal: RoomSignal) => void;
  /** Sends this from now on; nothing when null. */
  fill: (source: TrackSource, outgoing: Outgoing | null) => void;
  tell: (state: PageState) => void;
  watch: (source: TrackSource, size: Size | null) => void;
  /** Lets the other page begin its picture anew. */
  renew: (source: TrackSource) => void;
  send: (bytes: Uint8Array<ArrayBuffer>, reliable: boolean) => void;
  incoming: (source: TrackSource) => MediaStreamTrack | null;
  stats: (source: TrackSource, direction: 'in' | 'out') => Promise<RTCStatsReport | null>;
  /** How loud the other person is right now, from 0 to 1. */
  loudness: () => number;
  close: () => void;
};

type PairOptions = {
  place: RoomPlace;
  offers: boolean;
  iceServers: readonly IceServer[];
  say: (signal: RoomSignal) => void;
  onChange: () => void;
  onBytes: (bytes: Uint8Array) => void;
  /** It can be told something, now or again. */
  onOpen: () => void;
};

/** By then a connection stands, or its signals were lost. Busy computers need longer, so each try gets twice the time. */
const PATIENCE_MS = 8000;
const MOST_DOUBLED = 3;
const RENEW_MS = 400;

const kindOf = (source: TrackSource) => (source === 'camera' || source === 'screen' ? 'video' : 'audio');

export function createPair({ place, offers, iceServers, say, onChange, onBytes, onOpen }: PairOptions): Pair {
  let attempt = 0;
  /** Since the two were last connected. */
  let tries = 0;
  let connection: RTCPeerConnection | null = null;
  let channels: { reliable: RTCDataChannel; lossy: RTCDataChannel } | null = null;
  let patience: ReturnType<typeof setTimeout> | undefined;
  let isClosed = false;
  let theirState: PageState | null = null;
  let ownState: PageState | null = null;
  const outgoing = new Map<TrackSource, Outgoing>();
  /** How large each side shows the other's pictures. */
  const watchedHere = new Map<TrackSource, Size | null>();
  const watchedThere = new Map<TrackSource, Size | null>();
  /** Signals are taken in their order, though each takes a while. */
  let hearing = Promise.resolve();

  const placeOf = (source: TrackSource) => connection?.getTransceivers()[TRACK_SOURCES.indexOf(source)];
  const post = (message: Message) => {
    if (channels?.reliable.readyState === 'open') channels.reliable.send(JSON.stringify(message));
  };

  function open(): RTCPeerConnection {
    connection?.close();
    const opened = new RTCPeerConnection({ iceServers: [...iceServers], bundlePolicy: 'max-bundle' });
    connection = opened;
    const channel = (label: string, id: number, options: RTCDataChannelInit = {}) => {
      const made = opened.createDataChannel(label, { negotiated: true, id, ...options });
      made.binaryType = 'arraybuffer';
      made.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) => {
        // Texts are of the pages themselves, bytes of their topics.
        if (typeof data === 'string') take(readMessage(data));
        else onBytes(new Uint8Array(data));
      });
      return made;
    };
    channels = {
      reliable: channel('reliable', 0),
      lossy: channel('lossy', 1, { ordered: false, maxRetransmits: 0 }),
    };
    channels.reliable.addEventListener('open', () => {
      if (ownState) post({ state: ownState });
      if (watchedHere.size > 0) post({ watch: Object.fromEntries(watchedHere) });
      if (connection === opened) onOpen();
    });
    opened.addEventListener('icecandidate', ({ candidate }) => {
      if (connection !== opened || !candidate) return;
      const { sdpMid, sdpMLineIndex } = candidate;
      say({ attempt, candidate: { candidate: candidate.candidate, sdpMid, sdpMLineIndex } });
    });
    opened.addEventListener('connectionstatechange', () => {
      if (connection !== opened) return;
      if (opened.connectionState === 'connected') {
        clearTimeout(patience);
        tries = 0;
      }
      if (opened.connectionState === 'failed') tryAnew();
      onChange();
    });
    waitForConnection();
    tries += 1;
    return opened;
  }

  function waitForConnection(): void {
    clearTimeout(patience);
    const time = PATIENCE_MS * 2 ** Math.min(tries, MOST_DOUBLED);
    // Whoever offers notices first, so that not both begin anew.
    patience = setTimeout(() => isConnected() || tryAnew(), offers ? time : time * 1.5);
  }

  const isConnected = () => connection?.connectionState === 'connected';

  function tryAnew(): void {
    if (isClosed) return;
    if (offers) void offer();
    else {
      say({ attempt, again: true });
      waitForConnection();
    }
  }

  async function offer(): Promise<void> {
    attempt += 1;
    const opened = open();
    for (const source of TRACK_SOURCES) opened.addTransceiver(kindOf(source), { direction: 'sendrecv' });
    // Closed or renewed meanwhile, it fails, and nobody waits for it.
    await describe(opened).catch(() => {});
  }

  /** Everything that is sent already is in its place before the others hear of the connection. */
  async function describe(opened: RTCPeerConnection): Promise<void> {
    preferCodec(opened);
    await Promise.all(
      TRACK_SOURCES.map(async (source) => {
        await placeOf(source)?.sender.replaceTrack(outgoing.get(source)?.media ?? null);
      }),
    );
    await opened.setLocalDescription();
    const { type, sdp } = opened.localDescription ?? {};
    if (connection !== opened || !sdp || (type !== 'offer' && type !== 'answer')) return;
    say({ attempt, description: { type, sdp } });
    for (const source of TRACK_SOURCES) void encode(source);
  }

  function preferCodec(opened: RTCPeerConnection): void {
    const wanted = outgoing.get('camera')?.how?.codec ?? outgoing.get('screen')?.how?.codec ?? 'h264';
    const { codecs = [] } = RTCRtpReceiver.getCapabilities('video') ?? {};
    const isWanted = ({ mimeType }: { mimeType: string }) => mimeType.toLowerCase() === `video/${wanted}`;
    const sorted = [...codecs.filter(isWanted), ...codecs.filter((codec) => !isWanted(codec))];
    for (const transceiver of opened.getTransceivers()) {
      if (transceiver.receiver.track.kind === 'video') transceiver.setCodecPreferences(sorted);
    }
  }

  async function answer({ attempt: theirs, description, candidate, again }: RoomSignal): Promise<void> {
    if (isClosed) return;
    if (again) {
      if (offers && theirs === attempt) await offer();
    } else if (description?.type === 'offer') {
      if (offers || theirs <= attempt) return;
      attempt = theirs;
      const opened = open();
      await opened.setRemoteDescription(description);
      for (const transceiver of opened.getTransceivers()) transceiver.direction = 'sendrecv';
      await describe(opened);
    } else if (theirs !== attempt || !connection) {
      // Of a try that is over.
    } else if (description) {
      // It comes twice when the first time nobody told the other page that it had arrived.
      if (connection.signalingState === 'have-local-offer')
        await connection.setRemoteDescription(description);
    } else if (candidate) await connection.addIceCandidate(candidate);
  }

  function take(message: Message | null): void {
    if (!message) return;
    if ('state' in message) theirState = message.state;
    else {
      for (const [source, size] of Object.entries(message.watch) as [TrackSource, Size | null][]) {
        watchedThere.set(source, size);
        void encode(source);
      }
    }
    onChange();
  }

  async function encode(source: TrackSource): Promise<void> {
    const sender = placeOf(source)?.sender;
    const { how, media } = outgoing.get(source) ?? {};
    if (!sender || !how || !media) return;
    const parameters = sender.getParameters();
    const [encoding] = parameters.encodings;
    if (!encoding) return;
    Object.assign(encoding, encodingFor(how, watchedThere.get(source) ?? null, media.getSettings()));
    parameters.degradationPreference = how.keeps === 'resolution' ? 'maintain-resolution' : 'balanced';
    // The connection may be renewed right now, and then all this is done again.
    await sender.setParameters(parameters).catch(() => {});
  }

  // What there is to send is filled in first.
  if (offers) queueMicrotask(() => isClosed || void offer());

  return {
    place,
    state: () => theirState,
    isConnected,
    hear: (signal) => {
      hearing = hearing.then(() => answer(signal)).catch(() => tryAnew());
    },
    fill: (source, sent) => {
      if (sent) outgoing.set(source, sent);
      else outgoing.delete(source);
      // Before there is a place for it, the negotiation takes it along.
      placeOf(source)
        ?.sender.replaceTrack(sent?.media ?? null)
        .then(
          () => encode(source),
          () => {},
        );
    },
    tell: (state) => {
      ownState = state;
      post({ state });
    },
    watch: (source, size) => {
      watchedHere.set(source, size);
      post({ watch: { [source]: size } });
    },
    renew: (source) => {
      post({ watch: { [source]: null } });
      setTimeout(() => post({ watch: { [source]: watchedHere.get(source) ?? null } }), RENEW_MS);
    },
    send: (bytes, reliable) => {
      const channel = reliable ? channels?.reliable : channels?.lossy;
      if (channel?.readyState !== 'open') return;
      try {
        channel.send(bytes);
      } catch {
        // Too much waits for somebody whose line stands still, which must not hold up the others.
      }
    },
    incoming: (source) => placeOf(source)?.receiver.track ?? null,
    stats: async (source, direction) => {
      const its = placeOf(source);
      return (await (direction === 'in' ? its?.receiver : its?.sender)?.getStats().catch(() => null)) ?? null;
    },
    loudness: () => {
      const sources = placeOf('microphone')?.receiver.getSynchronizationSources() ?? [];
      return Math.max(0, ...sources.map(({ audioLevel = 0 }) => audioLevel));
    },
    close: () => {
      isClosed = true;
      clearTimeout(patience);
      connection?.close();
      connection = null;
    },
  };
}
