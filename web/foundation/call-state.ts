import { createStore } from './store.ts';

/** The person's calls as the whole page reads them. */
export type CallState = {
  phase: 'idle' | 'incoming' | 'connecting' | 'live';
  /** A call on hold. */
  parked: { callId: string } | null;
};

export const callStore = createStore<CallState>({ phase: 'idle', parked: null });
