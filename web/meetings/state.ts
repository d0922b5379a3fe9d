/** What the meeting recorder is doing. It outlives the dialog, which may be closed while a recording goes on. */
import type { SibboMeeting, SummaryPlace } from '#shared/records/meetings.ts';
import { createStore, useStore } from '#web/foundation/store.ts';

/** `at`: by this device's clock. `byItself`: the recording stopped here, and nobody had pressed anything. */
export type Press = { what: 'pause' | 'resume'; at: number; byItself?: boolean };

export type RecorderState = {
  phase: 'closed' | 'setup' | 'announce' | 'recording' | 'ending' | 'done';
  /** The dialog is hidden while the recording goes on. */
  minimized: boolean;
  meetingId: string | null;
  /** As the server last told it. */
  meeting: SibboMeeting | null;
  place: SummaryPlace | null;
  /** Here on this device. */
  paused: boolean;
  pausedBy: 'button' | 'voice' | 'device' | 'restart' | null;
  /** What was pressed here and the server has not heard of, the oldest first. */
  untold: readonly Press[];
  /** Pieces of sound that the server does not have yet. */
  waiting: number;
  /** Why they wait. */
  problem: string | null;
  /** Why the last step failed. */
  error: string | null;
  /** The month's minutes are used up. */
  noMinutes: boolean;
  busy: boolean;
  /** It goes on while the screen is locked. */
  background: boolean;
};

export const initialRecorderState: RecorderState = {
  phase: 'closed',
  minimized: false,
  meetingId: null,
  meeting: null,
  place: null,
  paused: false,
  pausedBy: null,
  untold: [],
  waiting: 0,
  problem: null,
  error: null,
  noMinutes: false,
  busy: false,
  background: false,
};

const state = createStore(initialRecorderState);

export const useRecorderState = (): RecorderState => useStore(state);
export const getRecorderState = state.get;
export const setRecorderState = (change: Partial<RecorderState>): void =>
  state.set((old) => ({ ...old, ...change }));
/** Forgets what was there. */
export const resetRecorder = (change: Partial<RecorderState> = {}): void =>
  state.set({ ...initialRecorderState, ...change });

/** On a device that has recorded a meeting, some of it may wait to be sent, or to go on. */
export const hasRecorded = createStore(false);
/** How far each meeting has come on this device stands under keys that begin so. */
export const RECORDING_KEYS = 'sibbo.seq.';
