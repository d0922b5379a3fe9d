import { useEffect, useEffectEvent, useRef } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { inPieces } from '#web/files/public/large-files.ts';
import { type Uploads, useUploads } from '#web/files/public/uploads.ts';
import { useStore } from '#web/foundation/store.ts';
import { changeReply, type ReplyStore } from './unsent-reply.ts';

/** They can be renamed. */
const asText = (files: readonly FileInfo[]) => files.map(({ id, name }) => `${id} ${name}`).join();

/** The attachments of a reply. Those that are uploaded are kept with its text, and come back with it. */
export function useReplyFiles(store: ReplyStore, keptAs: string): Uploads {
  const uploads = useUploads({ keptAs, arriving: inPieces });
  const { files } = useStore(store);
  const { ready } = uploads;
  const readyText = asText(ready);
  const known = useRef('');
  const follow = useEffectEvent((kept: readonly FileInfo[]) => {
    // Sent or emptied, perhaps in another window.
    if (kept.length === 0 && known.current !== '') uploads.clear(ready);
    else for (const file of kept) uploads.addReady(file);
  });
  useEffect(() => follow(files), [files]);
  useEffect(() => {
    if (known.current === readyText) return;
    known.current = readyText;
    if (asText(store.get().files) !== readyText) changeReply(store, { files: ready });
  }, [store, ready, readyText]);
  return uploads;
}
