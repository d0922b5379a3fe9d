/** Who shows in a call, and how large. */
import type { Call, CallMember } from '#shared/records/calls.ts';
import type { CallPerson } from '#web/foundation/call-state.ts';

export type WaitingState = 'ringing' | 'joining' | 'held' | 'declined' | 'missed';

export type CallTileData = {
  identity: string;
  name: string;
  micOn: boolean;
  cameraOn: boolean;
  speaking: boolean;
  isLocal: boolean;
  held: boolean;
  videoSid: string | null;
  /** Of people who are not in the room. */
  waiting?: WaitingState;
};

export type CallLayout =
  | { mode: 'present'; presenter: CallTileData; strip: CallTileData[] }
  | { mode: 'solo'; main: CallTileData | null; self: CallTileData | null }
  | { mode: 'speaker'; stage: CallTileData; strip: CallTileData[] }
  | { mode: 'gallery'; tiles: CallTileData[]; size: number | 'many' };

const QUIET = { micOn: true, cameraOn: false, speaking: false, held: false, videoSid: null };
const MOST_COUNTED = 6;

/** People in the room, or those of the call as long as there is no room. `nameless`: for those without a name. */
export function roomTiles(
  { people: members, live, identity: self }: Call,
  people: readonly CallPerson[],
  nameless: string,
): CallTileData[] {
  if (people.length > 0 || live) {
    const held = new Set(members.filter((member) => member.held).map(({ membershipId }) => membershipId));
    return people.map((person) => ({
      ...person,
      name: person.name || nameless,
      held: person.held || held.has(person.identity),
    }));
  }
  return members
    .filter(({ state }) => state === 'joined')
    .map(({ membershipId: identity, name }) => ({
      ...QUIET,
      identity,
      name: name || nameless,
      isLocal: identity === self,
    }));
}

/** People of the call who are not in the room. Once it was answered, those who did not come are no news any more. */
export function waitingTiles(
  members: readonly CallMember[],
  selfId: string,
  inRoom: ReadonlySet<string>,
  isAnswered: boolean,
): CallTileData[] {
  return members.flatMap(({ membershipId: identity, name, state, held }) => {
    if (identity === selfId || inRoom.has(identity)) return [];
    const waiting = waitingStateOf(state, held, isAnswered);
    return waiting ? [{ ...QUIET, identity, name, isLocal: false, waiting }] : [];
  });
}

function waitingStateOf(state: CallMember['state'], held: boolean, isAnswered: boolean): WaitingState | null {
  if (state === 'ringing') return 'ringing';
  if (state === 'joined') return held ? 'held' : 'joining';
  return isAnswered ? null : state;
}

type Choices = {
  speakerView: boolean;
  /** Whoever spoke last, and whom the person wants to see large. */
  lastSpeaker: string | null;
  pinned: string | null;
  presenter: string | undefined;
};

export function chooseCallLayout(
  tiles: readonly CallTileData[],
  { speakerView, lastSpeaker, pinned, presenter: presenterId }: Choices,
): CallLayout {
  const self = tiles.find(({ isLocal }) => isLocal) ?? null;
  const others = tiles.filter((tile) => tile !== self);
  const tileOf = (identity: string | null | undefined) => tiles.find((tile) => tile.identity === identity);
  /** The others first, and oneself last. */
  const without = (shown: CallTileData) =>
    [...others, ...(self ? [self] : [])].filter((tile) => tile !== shown);

  const presenter = tileOf(presenterId);
  if (presenter) return { mode: 'present', presenter, strip: without(presenter) };
  const [first = null] = others;
  if (others.length <= 1 || !first) return { mode: 'solo', main: first, self };
  const chosen = tileOf(pinned);
  if (chosen || speakerView) {
    const speaking = others.find((tile) => tile.speaking);
    const last = others.find(({ identity }) => identity === lastSpeaker);
    const stage = chosen ?? speaking ?? last ?? first;
    return { mode: 'speaker', stage, strip: without(stage) };
  }
  const all = [...others, ...(self ? [self] : [])];
  return { mode: 'gallery', tiles: all, size: all.length <= MOST_COUNTED ? all.length : 'many' };
}
