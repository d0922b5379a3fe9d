/** A room without a media service: each page is connected with each other one. */
import type { IceServer, RoomEvent, RoomPlace } from '#shared/records/media-rooms.ts';
import {
  type MediaRoom,
  type RoomEvents,
  type RoomPerson,
  TRACK_SOURCES,
  type TrackSource,
} from '../../public/media-room.ts';
import type { PageState } from './messages.ts';
import { createPair, type Outgoing, type Pair } from './pair.ts';
import { openSignalLine, type SignalLine } from './signal-line.ts';
import { packTopic, readTopic } from './topics.ts';

/** As long as a media service would wait for a page that it does not hear. */
const LOST_AFTER_MS = 45_000;
/**
 * Runs from the opening of the line until the first list of people, which stops it. A room that
 * has no place of its own by then is given up and the joining fails.
 */
const JOIN_WITHIN_MS = 15_000;
/** A connection breaks for a moment whenever a laptop changes its network. */
const MISSED_AFTER_MS = 15_000;
const LISTEN_EVERY_MS = 250;
const LOUD = 0.02;
/** People draw breath. */
const SPEAKS_ON_MS = 700;

/**
 * Resolves with the first list of people, when pairs have been made for everyone on it but need
 * not be connected yet. If the room is lost before that, everything is closed first and the
 * promise rejects with the reason.
 */
export async function joinPeerRoom(address: string, events: RoomEvents): Promise<MediaRoom> {
  const room = createPeerRoom(address, events);
  await room.joined;
  return room;
}

/**
 * Without a place, or where the server says nothing about it, sending is allowed. Only an explicit
 * `false` forbids it.
 */
const mayPublish = (place: RoomPlace | null): boolean => place?.mayPublish ?? true;
/**
 * Holds just the two fields that a new list may change, so that assigning it to a known page
 * leaves its pair and its times alone.
 */
const toldOf = (place: RoomPlace) => ({ mayPublish: mayPublish(place), told: place.attributes ?? {} });

type OtherPage = {
  pair: Pair;
  mayPublish: boolean;
  /** What the server tells of them. */
  told: PageState['attributes'];
  /**
   * Null until the pair has been connected once, which keeps a page that was never reached out of
   * the list of people.
   */
  seenAt: number | null;
  spokeAt: number;
};

function createPeerRoom(address: string, { onChange, onLost, onData, onReach }: RoomEvents) {
  let self: RoomPlace | null = null;
  // Comes with `welcome` and has to be there before `people`: it tells the own place from the
  // others and decides who offers.
  let ownId = 0;
  let iceServers: readonly IceServer[] = [];
  // By the id of the place, not by identity, so one identity may stand behind several pairs.
  const others = new Map<number, OtherPage>();
  // The one record of what is sent from here. Pairs that come later are filled from it. A track
  // keeps its id through `adjust`, `replace` and `turn`, and only `publish` gives a new one.
  const outgoing = new Map<TrackSource, Outgoing & { id: string }>();
  let attributes: PageState['attributes'] = {};
  let spokeAt = 0;
  let isClosed = false;
  let lineIsOpen = false;
  let losing: ReturnType<typeof setTimeout> | undefined;
  const joined = Promise.withResolvers<void>();

  const changed = () => {
    if (!isClosed) onChange();
  };
  // Closing comes first and sets `isClosed`, so a second call ends at once and the loss is told a
  // single time. Whoever never had a place gets a rejected joining instead of `onLost`.
  const lose = (why: Parameters<typeof onLost>[0]) => {
    if (isClosed) return;
    const wasJoined = self !== null;
    close();
    if (wasJoined) onLost(why);
    else joined.reject(new Error(`The room cannot be joined: ${why}.`));
  };

  // Only ids and switches are told here; the media itself goes to each pair through `fill`.
  const ownState = (): PageState => ({
    attributes,
    tracks: Object.fromEntries([...outgoing].map(([source, { id, isOn }]) => [source, { id, isOn }])),
  });
  const tellState = () => {
    for (const { pair } of others.values()) pair.tell(ownState());
    changed();
  };

  /** Lost is who reaches neither the server nor anybody: one of the two is enough to go on. */
  const watchForLoss = () => {
    // Example: the line breaks at 0 s while one pair is connected, so nothing starts. That pair
    // breaks at 20 s, and the room is lost at 65 s unless either comes back. Further calls
    // meanwhile keep the first deadline because of `??=`.
    const isHeld = lineIsOpen || [...others.values()].some(({ pair }) => pair.isConnected());
    if (isHeld) {
      clearTimeout(losing);
      losing = undefined;
    } else losing ??= setTimeout(() => lose('lost'), LOST_AFTER_MS);
  };

  const joining = setTimeout(() => self ?? lose('lost'), JOIN_WITHIN_MS);
  const line: SignalLine = openSignalLine(address, {
    onStatus: (isOpen) => {
      lineIsOpen = isOpen;
      watchForLoss();
    },
    onRefused: () => lose('ended'),
    onEvent: hear,
  });

  function hear(event: RoomEvent): void {
    switch (event.type) {
      case 'welcome':
        ownId = event.you;
        iceServers = event.iceServers;
        break;
      case 'people':
        // A list without the own id leaves the place as it was last known.
        self = event.people.find(({ id }) => id === ownId) ?? self;
        // Has to come before `joined.resolve()`, so that whoever waits for the room finds the
        // pairs already made.
        meet(event.people.filter(({ id }) => id !== ownId));
        clearTimeout(joining);
        joined.resolve();
        break;
      case 'signals':
        // Signals from a place that is not on the latest list are dropped, as there is no pair to
        // take them.
        for (const signal of event.signals) others.get(event.from)?.pair.hear(signal);
        break;
      case 'over':
        lose(event.why === 'left' ? 'lost' : event.why);
        break;
      default:
      // A newer server may tell more.
    }
  }

  function meet(places: readonly RoomPlace[]): void {
    const here = new Set(places.map(({ id }) => id));
    // Whoever is missing from the list is gone for good: the pair is closed at once, without the
    // grace that a broken connection gets.
    for (const [id, { pair }] of others) {
      if (here.has(id)) continue;
      pair.close();
      others.delete(id);
    }
    for (const place of places) {
      const known = others.get(place.id);
      if (known) Object.assign(known, toldOf(place));
      else connect(place);
    }
    watchForLoss();
    changed();
  }

  function connect(place: RoomPlace): void {
    // Both pages compare the same two ids, so exactly one of them offers: of 7 and 3, it is 7.
    const pair = createPair({
      place,
      offers: ownId > place.id,
      iceServers,
      say: (signal) => line.say(place.id, signal),
      onOpen: () => {
        if (!isClosed) onReach(place.identity);
      },
      onBytes: (bytes) => {
        const read = readTopic(bytes);
        if (read && !isClosed) onData(place.identity, read.topic, read.bytes);
      },
      onChange: () => {
        // Looked up by id, since the pair may no longer be among the others, or not yet.
        const other = others.get(place.id);
        if (other && pair.isConnected()) other.seenAt = Date.now();
        watchForLoss();
        changed();
      },
    });
    others.set(place.id, { pair, ...toldOf(place), seenAt: null, spokeAt: 0 });
    // A page that comes late learns at once what is already being sent, and gets the media in the
    // next step.
    pair.tell(ownState());
    for (const [source, sent] of outgoing) pair.fill(source, sent);
  }

  // Who speaks, and who has been out of reach for too long.
  const listening = setInterval(() => {
    const now = Date.now();
    const before = [...others.values()].map((other) => [isThere(other), speaks(other.spokeAt)].join()).join();
    for (const other of others.values()) {
      // Stamped on each round while connected, so that after a break the time counts from the last
      // round that still found a connection.
      if (other.pair.isConnected()) other.seenAt = now;
      if (other.pair.loudness() > LOUD) other.spokeAt = now;
    }
    const after = [...others.values()].map((other) => [isThere(other), speaks(other.spokeAt)].join()).join();
    if (before !== after) changed();
    void listenToSelf();
  }, LISTEN_EVERY_MS);

  // The own loudness is read from the sending statistics of a connected pair. While the microphone
  // is off or nobody is connected, there is no report and `spokeAt` stays as it is.
  async function listenToSelf(): Promise<void> {
    const first = [...others.values()].find(({ pair }) => pair.isConnected());
    const spoke = speaks(spokeAt);
    const report = outgoing.get('microphone')?.isOn && (await first?.pair.stats('microphone', 'out'));
    // The room may have been closed while the statistics were on their way.
    if (isClosed) return;
    for (const row of report ? report.values() : []) {
      const { type, audioLevel } = row as { type: string; audioLevel?: number };
      if (type === 'media-source' && (audioLevel ?? 0) > LOUD) spokeAt = Date.now();
    }
    if (speaks(spokeAt) !== spoke) changed();
  }

  // Who was last loud at 10,000 ms speaks until just before 10,700 ms, which bridges the pauses
  // between words.
  const speaks = (at: number) => at > Date.now() - SPEAKS_ON_MS;
  // Needs a state that the page has told and one connection so far. After a break the page stays
  // for 15 seconds, so a short one does not make the person vanish.
  const isThere = ({ pair, seenAt }: OtherPage) =>
    pair.state() !== null && seenAt !== null && (pair.isConnected() || seenAt > Date.now() - MISSED_AFTER_MS);

  const pairsWith = (identity: string) =>
    [...others.values()].map(({ pair }) => pair).filter(({ place }) => place.identity === identity);
  // A source that is no longer in `outgoing` goes out as null, which is how `unpublish` reaches
  // the pairs.
  const fillAll = (source: TrackSource) => {
    for (const { pair } of others.values()) pair.fill(source, outgoing.get(source) ?? null);
  };

  // `isClosed` is set before the pairs close, so that nothing they still report reaches the
  // caller. Leaving this way does not call `onLost`.
  function close(): void {
    isClosed = true;
    clearTimeout(joining);
    clearTimeout(losing);
    clearInterval(listening);
    line.close();
    for (const { pair } of others.values()) pair.close();
    others.clear();
  }

  const ownPerson = (): RoomPerson => ({
    identity: self?.identity ?? '',
    name: self?.name ?? '',
    isLocal: true,
    isSpeaking: speaks(spokeAt),
    mayPublish: mayPublish(self),
    attributes,
    tracks: Object.fromEntries(outgoing),
  });
  // What the server tells is spread last and wins over what the page says of itself under the same
  // key. Speaking also needs a microphone that is on and allowed, however loud the page was a
  // moment ago.
  const personOf = ({ pair, mayPublish: isAllowed, told, spokeAt: lastWord }: OtherPage): RoomPerson => {
    const { attributes: theirs = {}, tracks: sent = {} } = pair.state() ?? {};
    // Nothing stands between the pages: each of them leaves out what others may not send.
    const tracks = isAllowed ? sent : {};
    return {
      identity: pair.place.identity,
      name: pair.place.name,
      isLocal: false,
      isSpeaking: speaks(lastWord) && tracks.microphone?.isOn === true,
      mayPublish: isAllowed,
      attributes: { ...theirs, ...told },
      tracks: Object.fromEntries(
        TRACK_SOURCES.flatMap((source) => {
          const track = tracks[source];
          return track ? [[source, { ...track, media: pair.incoming(source) }]] : [];
        }),
      ),
    };
  };

  const room: MediaRoom = {
    people: () => [ownPerson(), ...[...others.values()].filter(isThere).map(personOf)],
    // Null means that nobody here has this identity, false that the person is known but no pair is
    // connected.
    hears: (identity) => {
      const pairs = pairsWith(identity);
      return pairs.length > 0 ? pairs.some((pair) => pair.isConnected()) : null;
    },
    publish: async (source, media, how) => {
      if (!mayPublish(self)) throw new Error('Nothing may be sent from here.');
      outgoing.set(source, { id: crypto.randomUUID(), media, isOn: true, how });
      fillAll(source);
      tellState();
    },
    // The id and the switch stay as they are, so there is no new state to tell the others.
    adjust: async (source, how) => {
      const sent = outgoing.get(source);
      if (!sent) return;
      outgoing.set(source, { ...sent, how });
      fillAll(source);
    },
    replace: async (source, media) => {
      const sent = outgoing.get(source);
      if (!sent) return;
      outgoing.set(source, { ...sent, media });
      fillAll(source);
      changed();
    },
    // The track stays in its place and is only disabled, so the pairs need no refill. The others
    // learn from the new state that it is off.
    turn: async (source, isOn) => {
      const sent = outgoing.get(source);
      if (!sent) return;
      sent.media.enabled = isOn;
      outgoing.set(source, { ...sent, isOn });
      tellState();
    },
    unpublish: async (source) => {
      if (!outgoing.delete(source)) return;
      fillAll(source);
      tellState();
    },
    watch: (identity, source, size) => {
      for (const pair of pairsWith(identity)) pair.watch(source, size);
    },
    renew: (identity, source) => {
      for (const pair of pairsWith(identity)) pair.renew(source);
    },
    // Packed once for everybody. Without `to` it goes to all pairs, with an empty list to none.
    send: (topic, bytes, { reliable, to }) => {
      const packed = packTopic(topic, bytes);
      for (const { pair } of others.values()) {
        if (!to || to.includes(pair.place.identity)) pair.send(packed, reliable);
      }
    },
    setAttributes: async (changes) => {
      attributes = { ...attributes, ...changes };
      tellState();
    },
    // For the own identity there is one report per pair, as each of them sends separately; for
    // somebody else, what arrives from them.
    stats: async (identity, source) => {
      const isOwn = identity === self?.identity;
      const pairs = isOwn ? [...others.values()].map(({ pair }) => pair) : pairsWith(identity);
      const reports = await Promise.all(pairs.map((pair) => pair.stats(source, isOwn ? 'out' : 'in')));
      return reports.filter((report) => report !== null);
    },
    close,
  };
  return { ...room, joined: joined.promise };
}
