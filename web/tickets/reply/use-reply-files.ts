import { useKeptFiles } from '#web/files/public/kept-files.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { changeReply, type ReplyStore } from './unsent-reply.ts';

/** The attachments of a reply. */
export const useReplyFiles = (store: ReplyStore, keptAs: string): Uploads =>
  useKeptFiles(store, keptAs, (files) => changeReply(store, { files }));
