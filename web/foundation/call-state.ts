import { createStore, useStore } from './store.ts';

/** The person's calls as the whole page reads them. */
export type CallState = {
  phase: 'idle' | 'incoming' | 'connecting' | 'live';
  /** A call on hold. */
  parked: { callId: string } | null;
};

export const callStore = createStore<CallState>({ phase: 'idle', parked: null });
export const useCallStore = (): CallState => useStore(callStore);

/** While the person works on other screens during a call. */
export const callMinimized = createStore(false);
export const useCallMinimized = (): boolean => useStore(callMinimized);
