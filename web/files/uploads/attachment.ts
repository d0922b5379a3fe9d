import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { createStore, type Store } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { deleteFile } from '../queries.ts';
import { insistOn } from './insist.ts';
import { localPreview } from './local-preview.ts';
import {
  cancelUpload,
  getUpload,
  type Road,
  retryUpload,
  startUpload,
  subscribeUploads,
} from './upload-store.ts';

/** One attachment as its composer shows it. */
export type UploadItem = {
  key: string;
  kind: 'file' | 'link';
  /** Of what is sent, which may be a smaller copy. */
  name: string;
  size: number;
  /** `preparing`: it is made smaller first. */
  state: 'preparing' | 'uploading' | 'ready' | 'failed';
  progress?: string;
  error?: string;
  canRetry?: boolean;
  /** Its key among the uploads, which tell how far it is: only what shows that is drawn anew with each piece. */
  upload?: string;
  /** The stored file or the link, once messages can carry it: the rest may still be on its way. */
  file?: FileInfo;
  link?: TempLink;
  /** How long the link will live. */
  minutes?: number;
  /** A small picture of it, as a `data:` address. */
  preview?: string;
};

/** What happens to a file before it is sent. It can turn out that it cannot be sent, or not now. */
export type Prepare = {
  /** Shown until there is more to tell. */
  doing: string;
  work: (
    file: File,
    tell: (progress: string) => void,
    signal: AbortSignal,
  ) => Promise<File | { error: string; canRetry: boolean }>;
};

/** It goes its way by itself, also once its message was sent and the composer is gone. */
export type Attachment = {
  item: Store<UploadItem>;
  retry: () => void;
  /**
   * The item, once a message can carry its file or link. Whoever has sent the message does not look after its files any more:
   * what a bad network breaks off is tried again by itself. Asked again after a failure, it tries again too.
   */
  carried: () => Promise<UploadItem>;
  /** Nobody wants it any more. */
  drop: () => void;
};

/** `whose`: as `startUpload` takes it. */
type Way = { file: File; prepare?: Prepare; road: (file: File) => Road; whose: string | undefined };

/** Without a way it stays as it is: it is there already, or never will be. */
export function createAttachment(first: UploadItem, way?: Way): Attachment {
  const item = createStore(first);
  const dropped = new AbortController();
  const change = (news: Partial<UploadItem>) =>
    item.set((old) => {
      const next = { ...old, ...news };
      const isNews = (Object.keys(news) as (keyof UploadItem)[]).some((name) => next[name] !== old[name]);
      return isNews ? next : old;
    });
  let upload: string | undefined;

  function send(file: File, { road, whose }: Way) {
    upload = startUpload(file, road(file), whose);
    change({ name: file.name, size: file.size, progress: undefined, upload });
    follow(upload, change);
  }

  async function begin(way: Way) {
    const { file, prepare } = way;
    if (!prepare) {
      send(file, way);
      return;
    }
    change({ state: 'preparing', progress: prepare.doing, error: undefined, canRetry: false });
    const prepared = await prepare.work(file, (progress) => change({ progress }), dropped.signal);
    if (dropped.signal.aborted) return;
    if (prepared instanceof File) send(prepared, way);
    else change({ state: 'failed', ...prepared });
  }

  function retry() {
    if (upload) retryUpload(upload);
    else if (way) void begin(way);
  }

  if (way) {
    void begin(way);
    void localPreview(way.file, 'tray').then((preview) => preview && change({ preview }));
  }
  return {
    item,
    retry,
    carried: () =>
      insistOn(
        (insist) =>
          insist(() => {
            if (item.get().canRetry) retry();
            return whenCarried(item, () => upload && getUpload(upload)?.failure);
          }),
        dropped.signal,
      ),
    drop: () => {
      dropped.abort();
      if (upload) cancelUpload(upload);
      const { state, file } = item.get();
      // What another message carries stays; and what cannot be deleted now hurts nobody.
      if (state === 'ready' && file) deleteFile(file.id).catch(() => {});
    },
  };
}

/** Takes over what becomes of an upload, until it has arrived. */
function follow(key: string, change: (news: Partial<UploadItem>) => void): void {
  let seen: unknown;
  const stop = subscribeUploads(look);
  look();
  function look() {
    const entry = getUpload(key);
    if (entry === seen) return;
    seen = entry;
    if (!entry) {
      stop();
      return;
    }
    const { dto: file, link, error, canRetry } = entry;
    const state = entry.state === 'preparing' ? 'uploading' : entry.state;
    change({ state, file, link, error, canRetry });
    // Without the signs that would make a program look like a picture.
    if (file) change({ name: file.name });
    if (state !== 'ready') return;
    stop();
    // After a lost connection its message hears a little later than this page that all of it is there.
    setTimeout(() => cancelUpload(key), MINUTE_MS);
  }
}

function whenCarried(item: Store<UploadItem>, failure: () => unknown): Promise<UploadItem> {
  return new Promise((resolve, reject) => {
    const stop = item.subscribe(look);
    look();
    function look() {
      const now = item.get();
      if (now.state === 'failed') reject(failure() ?? new UserError(now.error ?? translate('Not added.')));
      else if (now.file || now.link) resolve(now);
      else return;
      stop();
    }
  });
}
