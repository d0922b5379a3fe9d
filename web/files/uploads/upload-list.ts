/** The attachments of one composer. */
import type { FileInfo } from '#shared/records/files.ts';
import {
  ARRIVING_MIN_BYTES,
  DEFAULT_LINK_MINUTES,
  MAX_FILE_BYTES,
  MAX_LINK_BYTES,
  MAX_MESSAGE_FILES,
} from '#shared/vocabulary/files.ts';
import { shownMember } from '#web/foundation/api.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import type { DropNote } from '../drop/folder-walk.ts';
import { finishLink, renameFile } from '../queries.ts';
import { type Attachment, createAttachment, type Prepare, type UploadItem } from './attachment.ts';
import { asBatch, cutIntoBatches, type UploadBatch } from './batches.ts';
import { isVideoFile } from './local-preview.ts';
import { sendWhole } from './send-whole.ts';
import { forEmail, isEmailShrinkPicture } from './shrink-picture.ts';
import { shrinkVideo, stillTooBigText, type TrimRange } from './shrink-video.ts';
import type { Road } from './upload-store.ts';

export type UploadOptions = {
  /** Files of one message. */
  max?: number;
  /** Sends large files and videos in pieces. Messages can carry them before all of it is there. */
  arriving?: (file: File) => Road;
  /** Sends what is too large for a message as a temporary link. Such a list may fill several messages. */
  links?: (file: File, minutes: () => number) => Road;
};

/** A video that the phone could make smaller: the person is asked what to do with it. */
export type BigVideo = { key: string; file: File };
export type BigVideoAnswer = { kind: 'cancel' | 'link' | 'smaller' } | { kind: 'trim'; range: TrimRange };

type ListState = {
  items: readonly UploadItem[];
  questions: readonly BigVideo[];
  /** Files that were not added because the list was full. */
  leftOut: number;
  /** What was left out of dropped folders. */
  note?: DropNote;
};

export type UploadList = ReturnType<typeof createUploadList>;

const MOST_ITEMS_WITH_LINKS = 100;

export function createUploadList({ max = MAX_MESSAGE_FILES, arriving, links }: UploadOptions = {}) {
  // A voice note can end when the page shows another organization already.
  const whose = shownMember.get();
  const cap = links ? MOST_ITEMS_WITH_LINKS : max;
  const state = createStore<ListState>({ items: [], questions: [], leftOut: 0 });
  let attachments: readonly Attachment[] = [];
  let keys = 0;

  const tell = (news: Partial<ListState>) => state.set((old) => ({ ...old, ...news }));
  const nextKey = () => {
    keys += 1;
    return `u${keys}`;
  };
  const find = (key: string) => attachments.find(({ item }) => item.get().key === key);
  const keep = (next: readonly Attachment[]) => {
    attachments = next;
    tell({ items: next.map(({ item }) => item.get()) });
  };

  function attach(
    item: Pick<UploadItem, 'name' | 'size'> & Partial<UploadItem>,
    way?: Parameters<typeof createAttachment>[1],
  ): Attachment {
    const attachment = createAttachment({ key: nextKey(), kind: 'file', state: 'uploading', ...item }, way);
    attachment.item.subscribe(() => attachments.includes(attachment) && keep(attachments));
    keep([...attachments, attachment]);
    return attachment;
  }

  function attachFile(file: File, prepare?: Prepare) {
    const isLarge = (one: File) => one.size > 0 && (isVideoFile(one) || one.size >= ARRIVING_MIN_BYTES);
    const road = (sent: File) => (arriving && isLarge(sent) ? arriving(sent) : sendWhole(sent));
    attach({ name: file.name, size: file.size }, { file, prepare, road, whose });
  }

  const canLinkBig = ({ size }: File) => links !== undefined && size <= MAX_LINK_BYTES;

  function attachLink(file: File) {
    const minutes = () => attachment.item.get().minutes ?? DEFAULT_LINK_MINUTES;
    const attachment = attach(
      { kind: 'link', name: file.name, size: file.size, minutes: DEFAULT_LINK_MINUTES },
      links && { file, road: (sent) => links(sent, minutes), whose },
    );
  }

  function take(file: File) {
    if (file.size <= MAX_FILE_BYTES) {
      attachFile(file, !links && isEmailShrinkPicture(file) ? forEmail() : undefined);
    } else if (isVideoFile(file) && nativeHost?.shrinkVideo) {
      tell({ questions: [...state.get().questions, { key: nextKey(), file }] });
    } else if (canLinkBig(file)) {
      attachLink(file);
    } else {
      const size = (links ? MAX_LINK_BYTES : MAX_FILE_BYTES) / 1024 / 1024;
      const error = translate('Larger than {size} MB.', { size });
      attach({ name: file.name, size: file.size, state: 'failed', error });
    }
  }

  const removeWhere = (isGone: (item: UploadItem) => boolean) => {
    const gone = attachments.filter(({ item }) => isGone(item.get()));
    keep(attachments.filter((attachment) => !gone.includes(attachment)));
    tell({ leftOut: 0, note: undefined });
    for (const attachment of gone) attachment.drop();
  };

  return {
    state,
    whose,
    max,
    cap,
    /** Whether it takes what is too large for a message. */
    links: links !== undefined,
    canLinkBig,

    /** Answers whether there was room for all of them. */
    add: (files: readonly File[], note?: DropNote): boolean => {
      const room = Math.max(0, cap - attachments.length - state.get().questions.length);
      tell({ leftOut: Math.max(0, files.length - room), note });
      for (const file of files.slice(0, room)) take(file);
      return files.length <= room;
    },
    /** Adds what the server has already, like the files of a reply that was undone. */
    addReady: (file: FileInfo) => {
      if (attachments.some(({ item }) => item.get().file?.id === file.id)) return;
      attach({ name: file.name, size: file.size, state: 'ready', file });
    },
    /** Shows the videos that a phone could not make small enough. */
    refuse: (videos: readonly { name: string; size: number }[]) => {
      for (const { name, size } of videos) {
        attach({ name, size, state: 'failed', error: stillTooBigText(size) });
      }
    },

    retry: (key: string) => find(key)?.retry(),
    remove: (key: string) => removeWhere((item) => item.key === key),
    removeAll: () => removeWhere(() => true),
    removeFailed: () => removeWhere((item) => item.state === 'failed'),
    rename: async (key: string, name: string) => {
      const item = find(key)?.item;
      const id = item?.get().file?.id;
      if (!item || !id) return;
      const file = await renameFile(id, name);
      item.set((old) => ({ ...old, name: file.name, file }));
    },
    setMinutes: async (key: string, minutes: number) => {
      const item = find(key)?.item;
      const { link, state, minutes: before } = item?.get() ?? {};
      item?.set((old) => ({ ...old, minutes }));
      // One that is still on its way gets them when it is there.
      if (!link || state !== 'ready') return;
      try {
        await finishLink(link.id, minutes);
      } catch (error) {
        item?.set((old) => ({ ...old, minutes: before }));
        throw error;
      }
    },

    answer: (key: string, choice: BigVideoAnswer) => {
      const { questions } = state.get();
      const file = questions.find((question) => question.key === key)?.file;
      tell({ questions: questions.filter((question) => question.key !== key) });
      if (!file || choice.kind === 'cancel') return;
      if (choice.kind === 'link') attachLink(file);
      else attachFile(file, shrinkVideo(choice.kind === 'trim' ? choice.range : undefined));
    },

    /** Hands over everything that has not failed: one batch for each message, in order. */
    handOffBatches: (): UploadBatch[] => {
      const hasFailed = ({ item }: Attachment) => item.get().state === 'failed';
      const sent = attachments.filter((attachment) => !hasFailed(attachment));
      keep(attachments.filter(hasFailed));
      tell({ leftOut: 0, note: undefined });
      return cutIntoBatches(sent, max, ({ item }) => item.get().kind === 'link').map(asBatch);
    },
    /** Empties the list after its files were sent. Those that were added meanwhile stay, when `sent` is given. */
    clear: (sent?: readonly FileInfo[]) => {
      const wasSent = ({ item }: Attachment) => sent?.some(({ id }) => id === item.get().file?.id) ?? true;
      keep(attachments.filter((attachment) => !wasSent(attachment)));
      tell({ leftOut: 0, note: undefined });
    },
  };
}
