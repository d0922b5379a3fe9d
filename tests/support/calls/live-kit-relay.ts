/** The page that passes sound and picture on between everybody in a room. */
export type Relay = { sid: string } & (
  | { do: 'join'; room: string }
  | { do: 'leave' }
  | { do: 'offer'; sdp: string; id: number }
  | { do: 'answer'; sdp: string }
  | { do: 'candidate'; target: 'pub' | 'sub'; candidate: string }
  | { do: 'name'; cid: string; track: string }
  | { do: 'data'; bytes: string }
);

/**
 * Both functions cross the border between the page and the test process, so what they carry has to
 * survive as plain data: descriptions as text, bytes in base64.
 */
declare global {
  interface Window {
    relay: (work: Relay) => Promise<void>;
    toServer: (sid: string, news: object) => Promise<void>;
  }
}

/** Runs in the page, so it stands for itself. */
export function passOn(): void {
  type Place = {
    sid: string;
    room: string;
    /**
     * The client offers on `pub` and sends its own tracks there. On `sub` this page offers, and
     * everybody else's tracks go out.
     */
    pub: RTCPeerConnection;
    sub: RTCPeerConnection;
    channel: RTCDataChannel;
    /** What it sends, by the names that the server gave. */
    sent: Map<string, MediaStreamTrack>;
    /**
     * From the id that the client gave a track to the name that the server gave it.
     */
    names: Map<string, string>;
    /**
     * From the id of a stream made here to the text that the client is to read in its place.
     */
    streams: Map<string, string>;
    /**
     * True from the start of an offer until its answer has come. Changes in between only set
     * `isStale`.
     */
    isOffering: boolean;
    isStale: boolean;
  };
  const places = new Map<string, Place>();
  const others = ({ room, sid }: Place) =>
    [...places.values()].filter((place) => place.room === room && place.sid !== sid);

  // Only one offer per person is under way. Whatever changes meanwhile is gathered into one more,
  // which goes out after the answer. If somebody joins two people with one track each, the first
  // track starts an offer, and the second only marks it stale.
  async function offer(place: Place): Promise<void> {
    if (place.isOffering) {
      place.isStale = true;
      return;
    }
    place.isOffering = true;
    await place.sub.setLocalDescription();
    let sdp = place.sub.localDescription?.sdp ?? '';
    // A stream's id cannot be chosen, so it is exchanged in the text that goes out, for example
    // for `PA_1|TR_2`: who sends, and which track. The connection itself keeps its own ids.
    for (const [stream, name] of place.streams) sdp = sdp.replaceAll(stream, name);
    await window.toServer(place.sid, { offer: sdp });
  }
  // Each track gets a transceiver and a stream of its own, which the other side only learns of
  // through a new offer.
  function give(place: Place, from: Place, name: string, track: MediaStreamTrack): void {
    const stream = new MediaStream();
    place.streams.set(stream.id, `${from.sid}|${name}`);
    place.sub.addTransceiver(track, { direction: 'sendonly', streams: [stream] });
    void offer(place);
  }
  function take(place: Place, track: MediaStreamTrack, streams: readonly MediaStream[]): void {
    // The `name` work has to come before the offer that brings the track, or nothing is found
    // here.
    const name = place.names.get(track.id) ?? '';
    place.sent.set(name, track);
    // Decoders only work for what somebody takes.
    const sink = document.createElement(track.kind === 'video' ? 'video' : 'audio');
    sink.muted = true;
    sink.srcObject = new MediaStream([track]);
    void sink.play().catch(() => {});
    for (const other of others(place)) give(other, place, name, track);
    // Fires when a later offer of the client no longer contains the track. The others then lose
    // its sender, which takes a new offer for each of them.
    streams[0]?.addEventListener('removetrack', () => {
      place.sent.delete(name);
      for (const other of others(place)) {
        const sender = other.sub.getSenders().find((sender) => sender.track === track);
        if (!sender) continue;
        other.sub.removeTrack(sender);
        void offer(other);
      }
      void window.toServer(place.sid, { ended: name });
    });
  }
  function join(sid: string, room: string): void {
    const [pub, sub] = [new RTCPeerConnection(), new RTCPeerConnection()];
    // Made before the first offer, so that it has something to negotiate even when nobody else is
    // in the room. That this channel opens is also the sign that the person is connected.
    const channel = sub.createDataChannel('_reliable');
    channel.addEventListener('open', () => void window.toServer(sid, { active: true }));
    sub.createDataChannel('_lossy', { ordered: false, maxRetransmits: 0 });
    const [sent, names, streams] = [new Map(), new Map(), new Map()];
    const place = { sid, room, pub, sub, channel, sent, names, streams, isOffering: false, isStale: false };
    places.set(sid, place);
    for (const [target, connection] of [
      ['pub', pub],
      ['sub', sub],
    ] as const) {
      // The last event has no candidate and only says that the search is over, so it is not passed
      // on.
      connection.addEventListener('icecandidate', ({ candidate }) => {
        if (candidate) void window.toServer(sid, { candidate: JSON.stringify(candidate), target });
      });
    }
    pub.addEventListener('track', ({ track, streams }) => take(place, track, streams));
    pub.addEventListener('datachannel', ({ channel }) => {
      channel.binaryType = 'arraybuffer';
      channel.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
        void window.toServer(sid, { data: btoa(String.fromCharCode(...new Uint8Array(data))) });
      });
    });
    // Whoever comes later gets what the others have been sending already. `take` only sees to
    // tracks that arrive from now on.
    for (const other of others(place)) {
      for (const [name, track] of other.sent) give(place, other, name, track);
    }
    void offer(place);
  }
  // Levels run from 0 to 1, and sources without one count as silent. Somebody louder than 0.02 is
  // reported again every 300 ms.
  setInterval(() => {
    for (const { sid, pub } of places.values()) {
      const levels = pub.getReceivers().flatMap((one) => one.getSynchronizationSources());
      if (levels.some(({ audioLevel = 0 }) => audioLevel > 0.02))
        void window.toServer(sid, { speaking: true });
    }
  }, 300);

  window.relay = async (work) => {
    // Has to come before the lookup, which finds the new place. Work for somebody who has left
    // ends there.
    if (work.do === 'join') join(work.sid, work.room);
    const place = places.get(work.sid);
    if (!place) return;
    const { pub, sub } = place;
    if (work.do === 'name') place.names.set(work.cid, work.track);
    if (work.do === 'offer') {
      await pub.setRemoteDescription({ type: 'offer', sdp: work.sdp });
      // Without an argument this makes the answer that fits the offer just set. The `id` goes back
      // with it, so that the client knows which offer is meant.
      await pub.setLocalDescription();
      await window.toServer(work.sid, { answer: pub.localDescription?.sdp, id: work.id });
    }
    if (work.do === 'answer') {
      await sub.setRemoteDescription({ type: 'answer', sdp: work.sdp });
      // Both marks are cleared before the next offer: with `isOffering` still set, `offer` would
      // only mark itself stale again and send nothing.
      place.isOffering = false;
      if (place.isStale) {
        place.isStale = false;
        await offer(place);
      }
    }
    if (work.do === 'candidate') {
      const connection = work.target === 'pub' ? pub : sub;
      await connection.addIceCandidate(JSON.parse(work.candidate) as RTCIceCandidateInit).catch(() => {});
    }
    if (work.do === 'data') {
      const bytes = Uint8Array.from(atob(work.bytes), (letter) => letter.charCodeAt(0));
      // What comes before the channel is open is dropped and not kept for later.
      if (place.channel.readyState === 'open') place.channel.send(bytes);
    }
    if (work.do === 'leave') {
      pub.close();
      sub.close();
      places.delete(work.sid);
    }
  };
}
