import { useCallback } from 'react';
import type { SibboInCall } from '#shared/records/listening.ts';
import { useCallStore } from '#web/foundation/call-state.ts';
import {
  callSibboTarget,
  type ListenerStatus,
  presenceShown,
  serverSilenceNote,
  useSibboListener,
  useSibboNoticeOnce,
  useSibboState,
} from '#web/meetings/public/listening.ts';
import { callListenRoom } from '../store/calls.ts';
import { session } from '../store/session.ts';

export type CallSibbo = {
  /** Null while it is not in the call. */
  sibbo: SibboInCall | null;
  canAdd: boolean;
  /** How this device listens for it, where it does. */
  status: ListenerStatus | null;
  /** What else there is to know of it. */
  note: string | undefined;
};

/** Sibbo in the current call. It listens on while the call is minimized. */
export function useCallSibbo(): CallSibbo {
  const { phase, call } = useCallStore();
  const isConnected = phase === 'live';
  const callId = (isConnected && call?.id) || null;
  const target = callId ? callSibboTarget(callId) : null;
  const { sibbo, canAdd, isOld } = useSibboState(target);
  const room = useCallback(() => callListenRoom(callId), [callId]);
  const status = useSibboListener(target?.path ?? null, sibbo, room);
  useSibboNoticeOnce(sibbo, { kind: 'call', isConnected, isSilent: session.isNative });
  const state = sibbo && presenceShown(sibbo.state, { status, isOld });
  return {
    sibbo: sibbo && state && { ...sibbo, state },
    canAdd,
    status,
    note: serverSilenceNote(sibbo, isOld),
  };
}
