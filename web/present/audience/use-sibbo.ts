import { useCallback } from 'react';
import type { SibboInCall } from '#shared/records/listening.ts';
import { useStorePart } from '#web/foundation/store.ts';
import {
  type ListenerStatus,
  presenceShown,
  presentationSibboTarget,
  type SibboTarget,
  serverSilenceNote,
  useSibboListener,
  useSibboState,
} from '#web/meetings/public/listening.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';

export type PresentedSibbo = {
  /** Null while nobody can follow. */
  target: SibboTarget | null;
  sibbo: SibboInCall | null;
  canAdd: boolean;
  /** How this device listens for it, where it does. */
  status: ListenerStatus | null;
  /** What else there is to know of it. */
  note: string | undefined;
};

/** Sibbo in the presentation, which listens through the presenter's device. */
export function usePresentedSibbo(session: PresenterSession): PresentedSibbo {
  const id = useStorePart(session.store, ({ presentation }) => presentation?.id);
  const target = id === undefined ? null : presentationSibboTarget(id);
  const { sibbo, canAdd, isOld } = useSibboState(target);
  const room = useCallback(() => session.audience.listenRoom(), [session]);
  const status = useSibboListener(target?.path ?? null, sibbo, room);
  const state = sibbo && presenceShown(sibbo.state, { status, isOld });
  return {
    target,
    sibbo: sibbo && state && { ...sibbo, state },
    canAdd,
    status,
    note: serverSilenceNote(sibbo, isOld),
  };
}
