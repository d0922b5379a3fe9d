/**
 * How a feature adds to what one can do with files, which find it by its file:
 *
 *     web/<feature>/in-files.tsx    export const inFiles: InFiles = { PresentButton: onDemand(…) };
 *
 * The file comes with the first load, so give components through `onDemand`.
 */
import type { ComponentType } from 'react';
import type { FileInfo } from '#shared/records/files.ts';

type OfFile = { file: FileInfo };
type OfFiles = { files: readonly FileInfo[] };

export type InFiles = {
  /**
   * Presents a document (`presentableKinds`). `inChat`: beside its chip, with words. `useSaveMarkedCopy` takes the copy
   * that somebody drew on where it belongs.
   */
  PresentButton?: ComponentType<OfFile & { inChat?: boolean }>;
  /** Beside a file's chip: puts a copy into the CRM, or leads to it. */
  CrmFileChip?: ComponentType<OfFile>;
  /** Under the pictures and films of a message: those that can go there. */
  CrmMediaList?: ComponentType<OfFiles>;
  /** Under all files of a message. */
  FileAllInCrmButton?: ComponentType<OfFiles>;
  /** Shows a file to the maker's support, while somebody of theirs is here. */
  SupportShowToggle?: ComponentType<OfFile>;
};
