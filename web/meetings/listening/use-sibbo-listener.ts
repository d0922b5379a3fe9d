import { useEffect, useState } from 'react';
import type { SibboInCall } from '#shared/records/listening.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import type { ListenRoom } from './announcement.ts';
import { listenDevice } from './listen-device.ts';
import { createSibboListener, type ListenerStatus, type SibboListener } from './listener.ts';
import { listenApi } from './queries.ts';

type Running = {
  meetingId: string;
  listener: SibboListener;
  room: () => ListenRoom | null;
  status: ListenerStatus;
  tell: (status: ListenerStatus) => void;
  leaving?: ReturnType<typeof setTimeout>;
};

/** The listeners of this page, by the paths of their targets. */
const running = new Map<string, Running>();

export const listenerRegistry = {
  get: (path: string): SibboListener | null => running.get(path)?.listener ?? null,
};

/** The frame around a call is drawn anew when its person goes to another organization, and they talk on. */
const COMES_BACK_MS = 1000;

type Wanted = Pick<Running, 'meetingId' | 'room' | 'tell'>;

/** Returns what lets it go. */
function holdListener(path: string, wanted: Wanted): () => void {
  const known = running.get(path);
  clearTimeout(known?.leaving);
  if (known?.meetingId === wanted.meetingId) Object.assign(known, wanted);
  else {
    known?.listener.stop();
    running.set(path, start(path, wanted));
  }
  const its = running.get(path);
  if (its) wanted.tell(its.status);
  return () => {
    if (!its || running.get(path) !== its) return;
    its.tell = () => {};
    its.leaving = setTimeout(() => {
      its.listener.stop();
      if (running.get(path) === its) running.delete(path);
    }, COMES_BACK_MS);
  };
}

function start(path: string, wanted: Wanted): Running {
  const its: Omit<Running, 'listener'> = { ...wanted, status: 'starting' };
  const listener = createSibboListener({
    path,
    meetingId: wanted.meetingId,
    room: () => its.room(),
    onStatus: (status) => {
      its.status = status;
      its.tell(status);
    },
  });
  return Object.assign(its, { listener });
}

/** The host has gone on with the call on a device that cannot listen: from now on the server does. */
const letServerListen = (path: string) => askAgain(() => listenApi.add(path, listenDevice()));

/**
 * Listens on this device while the person is Sibbo's host and nobody else does it for them. `path`: of the target, or null. Answers how
 * that goes, and null where it does not listen.
 */
export function useSibboListener(
  path: string | null,
  sibbo: SibboInCall | null,
  room: () => ListenRoom | null,
): ListenerStatus | null {
  const [status, setStatus] = useState<ListenerStatus | null>(null);
  const meetingId = sibbo?.mine && sibbo.listen === 'app' ? sibbo.meetingId : null;
  useEffect(() => {
    if (!path || !meetingId) return undefined;
    let letGo = () => {};
    if (listenDevice().canListen) letGo = holdListener(path, { meetingId, room, tell: setStatus });
    else letServerListen(path).catch(() => setStatus('failed'));
    return () => {
      letGo();
      setStatus(null);
    };
  }, [path, meetingId, room]);
  const state = sibbo?.state;
  useEffect(() => {
    // What was read may be older than what was pressed since, so the listener asks for itself.
    if (path && state && state !== 'joining') listenerRegistry.get(path)?.look();
  }, [path, state]);
  return status;
}
