/**
 * The room of a live presentation: the presenter's messages to everyone who follows, hands, voices and the meeting chat.
 *
 *     const room = await connectLive({ ...join.live, role: 'viewer', onMessage, onListeners, onLost });
 */

import type { PresentationLive, SibboPresence } from '#shared/records/presentations.ts';
import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';
import {
  copyAttribute,
  handAttribute,
  meetingChatTopic,
  presentationTopic,
  presenterIdentity,
  sibboIdentity,
  sibboStateAttribute,
} from '#shared/vocabulary/presentations.ts';
import { joinRoom } from '#web/calls/public/join-room.ts';
import { type RoomEvents, type RoomPerson, voicesIn } from '#web/calls/public/media-room.ts';
import { createMicrophone } from '#web/calls/public/microphone.ts';
import { createSounds } from '#web/calls/public/sounds.ts';
import { createLevelMeter, type LevelMeter } from './level-meter.ts';
import { inPieces, pieceReader } from './pieces.ts';

/** Somebody who follows, as the presenter sees them. */
export type LiveViewer = {
  identity: string;
  name: string;
  hand: boolean;
  /** They ask for the marked-up slides. */
  wantsCopy: boolean;
  canSpeak: boolean;
  micOn: boolean;
};

export type MeetingChatLine = {
  /** The sender's own. */
  id: string;
  /** Their identity. */
  from: string;
  name: string;
  text: string;
  /** When it came, in milliseconds. */
  at: number;
};

export type LiveRoomOptions = PresentationLive & {
  role: 'presenter' | 'viewer';
  /** From the presenter. It also tells that the room was closed for good (`ended`). */
  onMessage: (message: PresentationMessage) => void;
  onListeners: (count: number) => void;
  /** `moved`: the same person came with another page. The room is not joined again. */
  onLost: (why: Parameters<RoomEvents['onLost']>[0]) => void;
  onParticipants?: (viewers: LiveViewer[]) => void;
  onSibbo?: (state: SibboPresence | null) => void;
  onPresenter?: (isHere: boolean) => void;
  onChat?: (line: MeetingChatLine) => void;
  /** Tells of changes only: ask `canSpeak` after joining. */
  onCanSpeak?: (allowed: boolean) => void;
  onAudioBlocked?: (isBlocked: boolean) => void;
  /** From now on messages reach them: somebody new, or back after their line broke. */
  onReach?: (identity: string) => void;
};

export type LiveRoom = Awaited<ReturnType<typeof connectLive>>;

const MOST_CHAT = 500;
const MOST_CHAT_ID = 32;
/** A line that broke is back by then, or its room is lost. */
const LATELY_MS = 60_000;

const encoder = new TextEncoder();
const asBytes = (message: object) => encoder.encode(JSON.stringify(message));

/** Null for whatever is no JSON object. */
function readObject(bytes: Uint8Array): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : null;
  } catch {
    return null;
  }
}

/** Fails when the room cannot be joined. */
export async function connectLive(options: LiveRoomOptions) {
  const { role, onMessage, onChat, onCanSpeak } = options;
  const isPresenter = role === 'presenter';
  let isClosed = false;
  let isJoined = false;
  let micOn = false;
  let meter: LevelMeter | null = null;
  const readPiece = pieceReader();
  /** Whoever's line broke meanwhile gets them once more, and knows them by their ids. */
  let saidLately: { line: Uint8Array; at: number; to: readonly string[] }[] = [];
  const sounds = createSounds((isBlocked) => isClosed || options.onAudioBlocked?.(isBlocked));

  const others = () => room.people().filter(({ isLocal }) => !isLocal);
  const self = (): RoomPerson | undefined => room.people().find(({ isLocal }) => isLocal);
  const viewers = (): LiveViewer[] =>
    others()
      .filter(({ identity }) => identity !== presenterIdentity && identity !== sibboIdentity)
      .map(asViewer);
  const listeners = () => others().filter(({ identity }) => identity !== sibboIdentity).length;
  const presenterHere = () => isPresenter || others().some(({ identity }) => identity === presenterIdentity);
  const canSpeak = () => self()?.mayPublish ?? false;

  /** Tells what is different from the last time. */
  const tellListeners = onceEach(options.onListeners);
  const tellViewers = onceEach(options.onParticipants);
  const tellSibbo = onceEach(options.onSibbo);
  const tellPresenter = onceEach(options.onPresenter);
  let couldSpeak = false;

  function changed(): void {
    if (isClosed || !isJoined) return;
    sounds.follow(room.people());
    tellListeners(listeners());
    tellViewers(viewers());
    tellSibbo(sibboIn(others()));
    tellPresenter(presenterHere());
    const may = canSpeak();
    if (may === couldSpeak) return;
    couldSpeak = may;
    onCanSpeak?.(may);
    if (!may && micOn) silence();
  }

  /** They may not speak any more. */
  function silence(): void {
    micOn = false;
    stopMeter();
    // Services take back what was sent, so the next time it is sent anew.
    microphone.close();
    room.unpublish('microphone').catch(() => {});
    microphone = newMicrophone();
  }

  const room = await joinRoom(options, {
    onChange: changed,
    onLost: (why) => {
      if (isClosed) return;
      release();
      if (why === 'ended' && !isPresenter) onMessage({ t: 'ended' });
      options.onLost(why);
    },
    onReach: (identity) => {
      if (isClosed) return;
      for (const { line, at, to } of saidLately) {
        if (to.includes(identity) && at > Date.now() - LATELY_MS) sendLine(line, [identity]);
      }
      options.onReach?.(identity);
    },
    onData: (from, topic, bytes) => {
      if (isClosed) return;
      if (topic === presentationTopic && from === presenterIdentity) {
        const whole = readPiece(bytes);
        const message = whole && readObject(whole);
        if (typeof message?.t === 'string') onMessage(message as PresentationMessage);
      } else if (topic === meetingChatTopic && isJoined) takeChat(from, bytes);
    },
  });
  const newMicrophone = () => createMicrophone(room, { deviceId: undefined, onChange: changed });
  let microphone = newMicrophone();
  isJoined = true;
  couldSpeak = canSpeak();

  function takeChat(from: string, bytes: Uint8Array): void {
    const { id, text } = readObject(bytes) ?? {};
    const sender = others().find(({ identity }) => identity === from);
    if (!sender || typeof id !== 'string' || typeof text !== 'string') return;
    if (id.length < 1 || id.length > MOST_CHAT_ID || text.trim() === '') return;
    onChat?.({ id, from, name: sender.name, text: text.slice(0, MOST_CHAT), at: Date.now() });
  }

  const sendLine = (line: Uint8Array, to?: readonly string[]) =>
    room.send(meetingChatTopic, line, { reliable: true, ...(to && { to }) });

  function send(message: PresentationMessage, reliable: boolean, to?: readonly string[]): void {
    if (isClosed || !isPresenter) return;
    const pieces = inPieces(asBytes(message));
    const options = { reliable: reliable || pieces.length > 1, ...(to && { to }) };
    for (const piece of pieces) room.send(presentationTopic, piece, options);
  }

  async function tell(attribute: string, isOn: boolean): Promise<void> {
    if (!isClosed && !isPresenter) await room.setAttributes({ [attribute]: isOn ? '1' : '' });
  }

  function stopMeter(): void {
    meter?.stop();
    meter = null;
  }

  function release(): void {
    isClosed = true;
    micOn = false;
    stopMeter();
    sounds.close();
    microphone.close();
  }

  changed();
  return {
    /** To everyone. Lossy ones are fast; long ones are always reliable. */
    publish: (message: PresentationMessage, reliable: boolean) => send(message, reliable),
    publishTo: (message: PresentationMessage, identities: readonly string[]) =>
      send(message, true, identities),
    participants: viewers,
    setHand: (on: boolean) => tell(handAttribute, on),
    setWantsCopy: (on: boolean) => tell(copyAttribute, on),
    canSpeak,
    /** Nobody hands one's own lines back. */
    sendChat: (text: string) => {
      if (isClosed) return;
      const line = asBytes({ id: crypto.randomUUID().slice(0, 8), text });
      const at = Date.now();
      const to = others().map(({ identity }) => identity);
      saidLately = [...saidLately.filter((said) => said.at > at - LATELY_MS), { line, at, to }];
      sendLine(line);
    },
    identity: () => self()?.identity ?? '',
    name: () => self()?.name ?? '',
    /** Fails when the person does not let the page use it, or there is none. */
    setMic: async (on: boolean) => {
      if (isClosed) return;
      await microphone.turn(on);
      // The room may be gone by now, or the permission.
      if (isClosed) return;
      if (on && !canSpeak()) {
        silence();
        return;
      }
      micOn = on;
      const track = self()?.tracks.microphone?.media;
      if (!on) stopMeter();
      else if (isPresenter && track) meter ??= createLevelMeter(track);
    },
    canPlayAudio: sounds.canPlay,
    /** After the person has touched the page. */
    startAudio: async () => {
      await sounds.start();
      options.onAudioBlocked?.(!sounds.canPlay());
    },
    micOn: () => micOn,
    listeners,
    presenterHere,
    /** Whether what the presenter says comes here right now; null when they are not in the room. */
    hearsPresenter: () => room.hears(presenterIdentity),
    /** How loud the presenter speaks, from 0 to 1. */
    level: () => meter?.level() ?? 0,
    /** For the assistant. */
    listenTracks: () => (isClosed ? [] : voicesIn(room.people())),
    /** Plays a sound to everybody. Returns what ends that, and leaves the track as it is. */
    publishSound: async (track: MediaStreamTrack): Promise<() => void> => {
      await room.publish('announcement', track);
      return () => void room.unpublish('announcement').catch(() => {});
    },
    close: () => {
      if (isClosed) return;
      release();
      room.close();
    },
  };
}

function asViewer({ identity, name, attributes, mayPublish, tracks }: RoomPerson): LiveViewer {
  return {
    identity,
    name,
    hand: attributes[handAttribute] === '1',
    wantsCopy: attributes[copyAttribute] === '1',
    canSpeak: mayPublish,
    micOn: tracks.microphone?.isOn === true,
  };
}

/** The assistant itself tells, or the presenter for one that is not in the room. */
function sibboIn(people: readonly RoomPerson[]): SibboPresence | null {
  const stateOf = (identity: string) =>
    people.find((person) => person.identity === identity)?.attributes[sibboStateAttribute];
  if (people.some(({ identity }) => identity === sibboIdentity)) {
    return stateOf(sibboIdentity) === 'paused' ? 'paused' : 'live';
  }
  const told = stateOf(presenterIdentity);
  return told === 'live' || told === 'paused' ? told : null;
}

/** Somebody's voice changes the room many times a second, and little of that is news. */
function onceEach<Value>(tell: ((value: Value) => void) | undefined): (value: Value) => void {
  let last: string | undefined;
  return (value) => {
    const now = JSON.stringify(value);
    if (now === last) return;
    last = now;
    tell?.(value);
  };
}
