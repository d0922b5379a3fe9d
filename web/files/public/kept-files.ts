import { useEffect, useEffectEvent } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { type Store, useStorePart } from '#web/foundation/store.ts';
import { inPieces } from './sending/large-files.ts';
import { type Uploads, type UploadsOptions, useUploads } from './sending/uploads.ts';

/** They can be renamed. */
const asText = (files: readonly FileInfo[]) => files.map(({ id, name }) => `${id} ${name}`).join();

/** What each text has had of them, also before one left it. */
const known = new Map<string, readonly FileInfo[]>();

/**
 * The attachments of a text that the device keeps until it is sent. Those that are uploaded are kept with it, and come
 * back with it. `keptAs` is the text's name; `onChange` puts the files into its store. Temporary links are not kept.
 */
export function useKeptFiles<Kept extends { files: readonly FileInfo[] }>(
  store: Store<Kept>,
  keptAs: string,
  onChange: (files: readonly FileInfo[]) => void,
  links?: UploadsOptions['links'],
): Uploads {
  const uploads = useUploads({ keptAs, arriving: inPieces, ...(links && { links }) });
  const files = useStorePart(store, ({ files }) => files);
  const { ready } = uploads;
  const readyText = asText(ready);
  const follow = useEffectEvent((kept: readonly FileInfo[]) => {
    const isKept = ({ id }: FileInfo) => kept.some((file) => file.id === id);
    // Sent or taken out, perhaps in another window.
    const gone = (known.get(keptAs) ?? []).filter((file) => !isKept(file));
    if (gone.length > 0) uploads.clear(gone);
    for (const file of kept) uploads.addReady(file);
  });
  useEffect(() => follow(files), [files]);
  const tell = useEffectEvent(onChange);
  useEffect(() => {
    if (asText(known.get(keptAs) ?? []) === readyText) return;
    known.set(keptAs, ready);
    if (asText(store.get().files) !== readyText) tell(ready);
  }, [store, keptAs, ready, readyText]);
  return uploads;
}
