/** How files get on that still come in pieces, from this device or from somebody else's. */
import { useEffect, useSyncExternalStore } from 'react';
import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { createStore, useStore } from '#web/foundation/store.ts';
import {
  findFileUpload,
  findLinkUpload,
  subscribeUploads,
  type UploadEntry,
} from '../../uploads/upload-store.ts';

type Arrival = NonNullable<FileInfo['arriving']>;

/** What the live events told last, of files and of temporary links. */
const arrivals = createStore<ReadonlyMap<string, Arrival>>(new Map());
let listens = false;

function listenOnce(): void {
  if (listens) return;
  listens = true;
  onLiveEvent((event) => {
    if (event.type !== 'file') return;
    const { fileId, received } = event;
    const state = event.state as Arrival['state'];
    arrivals.set((all) => new Map(all).set(fileId, { state, received }));
  });
}

export function useFileArrival(id: string): Arrival | undefined {
  useEffect(listenOnce, []);
  return useStore(arrivals).get(id);
}

/** This device's own upload of a file that is on its way. */
export function useFileUpload({ id, arriving }: FileInfo): UploadEntry | undefined {
  const upload = useSyncExternalStore(subscribeUploads, () => findFileUpload(id));
  return arriving && upload;
}

/** Nothing once the file is there. */
export function useArrivalState(file: FileInfo): Arrival | undefined {
  const live = useFileArrival(file.id);
  const own = useFileUpload(file);
  if (!file.arriving) return undefined;
  // The event that told of a loss may have been missed.
  const { state } = file.arriving.state === 'failed' ? file.arriving : (live ?? file.arriving);
  const received = Math.max(file.arriving.received, live?.received ?? 0, own?.received ?? 0);
  return state === 'ready' ? undefined : { state, received };
}

/** How far a temporary link is, which is sent in pieces too, from this device or from somebody else's. */
export function useLinkArrival({ id, state, received }: TempLink): Pick<TempLink, 'state' | 'received'> {
  const live = useFileArrival(id);
  const own = useSyncExternalStore(subscribeUploads, () => findLinkUpload(id));
  const ended = live?.state === 'ready' || live?.state === 'failed' ? live.state : null;
  return {
    // One that has expired since does not come back.
    state: (state === 'arriving' && ended) || state,
    received: Math.max(received, live?.received ?? 0, own?.received ?? 0),
  };
}
