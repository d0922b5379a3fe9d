/**
 * The attachments of a composer, from the moment they are chosen until a message carries them: `useUploads`, with an `AttachButton`
 * and an `UploadTray`. `large-files.ts` has the ways by which large ones go: in pieces, or as a temporary link.
 *
 * `MessageFiles` shows what came, and `FileViewer` opens it over the whole window. What one can do with a file there, each feature
 * adds in its `in-files.tsx`. Pages are drawn with `openPdf`, `pdfSources` and `createPageStack`, marks on them live in `marks.ts` and
 * `write-marks.ts`, all in `pages/`: import these on demand, they bring large libraries. One page at a time, with what somebody
 * points at and draws, is a `SlideView` (`slides/`). What the server shows in a file's place (pictures, films that play everywhere,
 * PDFs) is made in `server/domains/files/copies/`.
 */
import { useMemo, useState, useSyncExternalStore } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { MAX_EMAIL_FILES_BYTES } from '#shared/vocabulary/files.ts';
import { shownMember } from '#web/foundation/api.ts';
import type { UploadItem } from '../../uploads/attachment.ts';
import { createUploadList, type UploadList, type UploadOptions } from '../../uploads/upload-list.ts';

export type { UploadItem } from '../../uploads/attachment.ts';
export type { UploadBatch } from '../../uploads/batches.ts';

export type UploadsOptions = UploadOptions & {
  /**
   * The list's name when it has to outlive its composer: whoever comes back to it finds their files, also those that
   * were still on their way.
   */
  keptAs?: string;
};

export type Uploads = ReturnType<typeof useUploads>;

export function useUploads(options: UploadsOptions = {}) {
  const [opened, setOpened] = useState(() => openList(options));
  if (opened.keptAs !== (options.keptAs ?? '')) setOpened(openList(options));
  const { list, add, subscribe } = opened;
  const state = useSyncExternalStore(subscribe, list.state.get);
  return useMemo(() => {
    const { state: _, ...actions } = list;
    const { questions, ...shown } = state;
    return { ...actions, add, ...shown, ...sumUp(shown.items), asking: questions[0] };
  }, [list, add, state]);
}

const keptLists = new Map<string, UploadList>();

function openList({ keptAs = '', ...options }: UploadsOptions) {
  const kept = keptLists.get(keptAs);
  const list = kept && kept.whose === shownMember.get() ? kept : createUploadList(options);
  /** Files can come when their composer is gone, or another one is in its place: a dropped folder takes its time. */
  const add: UploadList['add'] = (...found) => {
    const now = keptLists.get(keptAs) ?? list;
    if (keptAs) keptLists.set(keptAs, now);
    return now.add(...found);
  };
  const subscribe = (listener: () => void) => {
    if (keptAs) keptLists.set(keptAs, list);
    const stop = list.state.subscribe(listener);
    return () => {
      stop();
      const { items, questions } = list.state.get();
      if (items.length + questions.length === 0) keptLists.delete(keptAs);
    };
  };
  return { keptAs, list, add, subscribe };
}

function sumUp(items: readonly UploadItem[]) {
  const sendable = items.filter(({ state }) => state !== 'failed');
  return {
    count: items.length,
    sendable,
    ready: sendable.flatMap(({ state, file }): FileInfo[] => (state === 'ready' && file ? [file] : [])),
    failed: sendable.length < items.length,
    /** Some are not there yet. */
    busy: sendable.some(({ state }) => state !== 'ready'),
    totalBytes: sendable.reduce((total, { size }) => total + size, 0),
  };
}

/** Whether they are too much for one e-mail, even as a download link. */
export const isOverEmailTotal = ({ totalBytes }: Pick<Uploads, 'totalBytes'>): boolean =>
  totalBytes > MAX_EMAIL_FILES_BYTES;
