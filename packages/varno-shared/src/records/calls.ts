import type { NamedPerson } from './people.ts';

/** A call as one person sees it. */
export type Call = {
  id: string;
  orgId: string;
  /** What the call is called for this person. */
  title: string;
  conversationId: string;
  /** They know the call, and not the conversation that it was started from. */
  callOnly: boolean;
  /** The reader's own membership, by which the media room knows them too. */
  identity: string;
  startedBy: NamedPerson;
  /** Who rang the reader, where that was not who started the call. */
  addedBy: NamedPerson | null;
  startedAt: string;
  /** When somebody first came. */
  answeredAt: string | null;
  endedAt: string | null;
  reason: CallEnd | null;
  mergedInto: string | null;
  people: CallMember[];
  presenting: CallPresenting | null;
  /** How this device reaches the media room. Only those who have just come are told. */
  live: CallLiveAccess | null;
  /** Whether there are sound and video at all. */
  liveAvailable: boolean;
  /** This device's own key to its place in the call. */
  deviceKey?: string;
  minutesLeft: number | null;
  /** Since when nobody else has been there, nor is being rung. */
  aloneSince: string | null;
  /** Rises with each change of the call: answers may cross on their way, and the highest is the newest. */
  changes: number;
};

/** `alone`: nobody came, or came back, for a while. */
export type CallEnd = 'hung_up' | 'alone' | 'merged' | 'quota';

/** Whoever has left again counts as `declined`, and as `missed` when they just were not there any more. */
export type CallMember = NamedPerson & {
  state: 'ringing' | 'joined' | 'declined' | 'missed';
  /** In the call, but they have put it on hold. */
  held: boolean;
};

export type CallPresenting = {
  /** A membership. */
  by: string;
  kind: 'file' | 'board' | 'screen';
  fileId?: string;
  boardId?: string;
  name?: string;
  /** The presenter on the board, whom everyone's view follows. */
  boardPerson?: string;
  /** From 0. */
  page?: number;
  pages?: number;
};

/** `audioToken`: with it a phone joins a second time, for the sound alone. */
export type CallLiveAccess = { url: string; token: string; audioToken?: string };

/** What a device in a call hears at each of its beats. */
export type CallBeat = {
  ended: boolean;
  /** Of this device: the person went on with the call on another one, or was silent for too long. */
  reason?: CallEnd | 'moved' | 'lost' | null;
  changes: number;
} & Pick<Call, 'minutesLeft' | 'aloneSince' | 'presenting'>;

/** GET /calls?conversationId= */
export type LiveCall = { call: Call | null };

/** GET /calls/ringable?conversationId=: without `all` the caller picks from `people`. */
export type RingablePeople = { all: boolean; people: NamedPerson[] };

/** POST /calls/:id/present. Until it is `ready`, the server still prepares what is to be shown. */
export type PresentAnswer = { status: 'ready' | 'preparing' } & Pick<Call, 'presenting' | 'changes'>;

/** POST /calls/:id/screen */
export type ScreenAnswer = { live: CallLiveAccess | null };

/** A call on the message with which it began. */
export type CallCard = {
  id: string;
  status: 'live' | 'missed' | 'ended';
  /** How many are in it now. */
  people: number;
  /** How long it took. */
  minutes: number | null;
};

declare module './chat.ts' {
  interface MessageCards {
    call: CallCard;
  }
}
