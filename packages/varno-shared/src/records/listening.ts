/** Sibbo in a call or a presentation, where it listens and takes notes. */
import type { LiveNote } from '../rules/meeting-records.ts';
import type { CallLiveAccess } from './calls.ts';

/** GET /calls/{id}/sibbo, and the answer to each change of it. The same for presentations. */
export type CallSibboState = {
  /** Null while it is not there. */
  sibbo: SibboInCall | null;
  /** Whether the reader may add it. */
  canAdd: boolean;
};

export type SibboInCall = {
  /** `joining`: nobody has heard yet that it listens, so it does not. `paused`: whoever listens for it has stopped. */
  state: 'joining' | 'live' | 'paused';
  /** The reader has added it. */
  mine: boolean;
  /** `app`: the host's own device listens for it; `server`: that one cannot, so the server does. */
  listen: 'app' | 'server';
  meetingId: string;
  /** What everybody is told. */
  announcement: string;
  notes: Pick<LiveNote, 'n' | 'at' | 'label' | 'text'>[];
  host: { name: string };
};

/** GET /api/sibbo-listener/{key}: what a page of the server itself listens to. `live`: null once Sibbo is gone there. */
export type ServerListening = { meetingId: string; live: CallLiveAccess | null };

/** POST …/sibbo/listen */
export type ListeningBegun = {
  /** This turn of listening. What is heard in it carries its name. */
  session: string;
  /** The number of its first piece of sound. */
  nextSeq: number;
  /** What is played before it listens, where not everybody was told yet. */
  notice: 'call' | 'presentation';
  announced: boolean;
  state: 'live' | 'paused';
  /** How often it tells that it is there. */
  beatMs: number;
};

/**
 * What a device that listens hears at each beat, and with each piece of sound. `elsewhere`: another device of the host does;
 * `again`: that one is gone. `ago`: so many seconds ago somebody pressed "Pause"; what was said before that counts.
 */
export type ListeningBeat = { state: 'live' | 'paused' | 'elsewhere' | 'again' | 'stop'; ago?: number };
