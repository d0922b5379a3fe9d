import { useEffect, useEffectEvent, useRef } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { type Store, useStorePart } from '#web/foundation/store.ts';
import { inPieces } from './sending/large-files.ts';
import { type Uploads, useUploads } from './sending/uploads.ts';

/** They can be renamed. */
const asText = (files: readonly FileInfo[]) => files.map(({ id, name }) => `${id} ${name}`).join();

/**
 * The attachments of a text that the device keeps until it is sent. Those that are uploaded are kept with it, and come
 * back with it. `keptAs` is the text's name; `onChange` puts the files into its store.
 */
export function useKeptFiles<Kept extends { files: readonly FileInfo[] }>(
  store: Store<Kept>,
  keptAs: string,
  onChange: (files: readonly FileInfo[]) => void,
): Uploads {
  const uploads = useUploads({ keptAs, arriving: inPieces });
  const files = useStorePart(store, ({ files }) => files);
  const { ready } = uploads;
  const readyText = asText(ready);
  const known = useRef('');
  const follow = useEffectEvent((kept: readonly FileInfo[]) => {
    // Sent or emptied, perhaps in another window.
    if (kept.length === 0 && known.current !== '') uploads.clear(ready);
    else for (const file of kept) uploads.addReady(file);
  });
  useEffect(() => follow(files), [files]);
  const tell = useEffectEvent(onChange);
  useEffect(() => {
    if (known.current === readyText) return;
    known.current = readyText;
    if (asText(store.get().files) !== readyText) tell(ready);
  }, [store, ready, readyText]);
  return uploads;
}
