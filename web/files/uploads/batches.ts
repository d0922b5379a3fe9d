import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { MAX_MESSAGE_LINKS } from '#shared/vocabulary/files.ts';
import type { Attachment } from './attachment.ts';

/** What one message takes of a list of attachments. */
export type UploadBatch = {
  /** These wait for what is still on its way. Asked again, they try again what has failed. */
  files: () => Promise<FileInfo[]>;
  links: () => Promise<TempLink[]>;
  names: string[];
  previews: (string | undefined)[];
  /** The same without what will never arrive, and the names of that. */
  withoutLost: () => { rest?: UploadBatch; lost: string[] };
  /** The message will not be sent. */
  drop: () => void;
};

export function asBatch(attachments: readonly Attachment[]): UploadBatch {
  const carried = (kind: 'file' | 'link') =>
    Promise.all(attachments.filter(({ item }) => item.get().kind === kind).map((one) => one.carried()));
  const items = attachments.map(({ item }) => item.get());
  const batch: UploadBatch = {
    files: async () => (await carried('file')).flatMap(({ file }) => file ?? []),
    links: async () => (await carried('link')).flatMap(({ link }) => link ?? []),
    names: items.map(({ name }) => name),
    previews: items.map(({ preview }) => preview),
    withoutLost: () => {
      const isLost = ({ item }: Attachment) => item.get().state === 'failed' && !item.get().canRetry;
      const lost = attachments.filter(isLost);
      if (lost.length === 0) return { rest: batch, lost: [] };
      for (const attachment of lost) attachment.drop();
      const left = attachments.filter((attachment) => !lost.includes(attachment));
      return {
        ...(left.length > 0 && { rest: asBatch(left) }),
        lost: lost.map(({ item }) => item.get().name),
      };
    },
    drop: () => {
      for (const attachment of attachments) attachment.drop();
    },
  };
  return batch;
}

/** Cuts a list into stretches that a message can take each: `most` in all, and few of them links. */
export function cutIntoBatches<One>(
  all: readonly One[],
  most: number,
  isLink: (one: One) => boolean,
): One[][] {
  const batches: One[][] = [];
  for (const one of all) {
    const last = batches.at(-1);
    const hasRoom = last && last.length < most;
    const hasRoomForLink = last && last.filter(isLink).length < MAX_MESSAGE_LINKS;
    if (hasRoom && (hasRoomForLink || !isLink(one))) last.push(one);
    else batches.push([one]);
  }
  return batches;
}
