import type { PresentationState } from '../rules/presentations.ts';
import type { FileInfo } from './files.ts';
import type { NamedPerson } from './people.ts';

/** How a page reaches the room of a presentation: see `joinRoom`. */
export type PresentationLive = { url: string; token: string };

/** POST /presentations and GET /presentations/:id, for the presenter. */
export type Presentation = {
  id: string;
  /** Anybody who opens it can follow. Only the first answer has it. */
  link?: string;
  /** The same in six characters. */
  code: string;
  live: PresentationLive | null;
  /** Whether this server has rooms at all. */
  liveAvailable: boolean;
  startedAt: string;
  state: PresentationState;
  /** What the speaker wrote for each slide. */
  notes?: readonly string[];
};

/** POST /presentations/:id/heartbeat. `quota`: the organization has used all its minutes. */
export type PresentationBeat = { ended: boolean; reason?: 'quota' };

/** GET /presentations/:id/people: everyone who was invited by name. */
export type PresentationPeople = { people: NamedPerson[] };

/** POST /presentations/:id/invite: how many channels and people were. */
export type PresentationInvited = { conversations: number; people: number };

/** GET /api/p/:key */
export type PresentationInfo = { title: string; presenter: string };

/** POST /api/p/:key/join */
export type PresentationJoin = {
  title: string;
  /** A PDF. */
  fileUrl: string;
  /**
   * Answers a `FollowedState`, and 404 once it is over. With `If-None-Match` of the answer before, it is 304 while nothing has
   * changed.
   */
  stateUrl: string;
  state: PresentationState;
  sibbo?: SibboPresence;
  /** Absent where there is no room, or no place left in it. */
  live?: PresentationLive;
};

export type FollowedState = PresentationState & { sibbo?: SibboPresence };

/** What the meeting assistant does. */
export type SibboPresence = 'live' | 'paused';

/** POST /presentations/:id/viewer: the way in for members, at `/p/{key}`. */
export type PresentationViewer = { key: string; name: string; join: PresentationJoin };

/** A presentation on the message that invites to it. */
export type PresentationCard = {
  id: string;
  live: boolean;
  title: string;
  /** For whoever presents it: they go on with it. */
  file?: Pick<FileInfo, 'id' | 'name' | 'kind'>;
};

declare module './chat.ts' {
  interface MessageCards {
    presentation: PresentationCard;
  }
}
