/** The person's calls as the whole page reads them. Only the calls feature changes them. */
import { createStore, useStore } from './store.ts';

export type CallState = {
  /** `incoming`: a call rings for the person. */
  phase: 'idle' | 'incoming' | 'connecting' | 'live';
  call: { id: string } | null;
  /** A call on hold. */
  parked: { callId: string } | null;
};

export const callStore = createStore<CallState>({ phase: 'idle', call: null, parked: null });
export const useCallStore = (): CallState => useStore(callStore);

/** While the person works on other screens during a call. */
export const callMinimized = createStore(false);
export const useCallMinimized = (): boolean => useStore(callMinimized);

callStore.subscribe(() => {
  if (callStore.get().phase === 'idle') callMinimized.set(false);
});
window.addEventListener('varno:call-open', () => callMinimized.set(false));
