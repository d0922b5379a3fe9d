/** What other features add to files: one line for each, here. What is not there yet is not shown. */
import type { ComponentType } from 'react';
import type { FileInfo } from '#shared/records/files.ts';

export type FileParts = Partial<{
  /** Presents a document; `inChat`: beside its chip, with words. */
  PresentButton: ComponentType<{ file: FileInfo; inChat?: boolean }>;
  /** Shows the file to the maker's support, while somebody of theirs is here. */
  SupportShowToggle: ComponentType<{ file: FileInfo }>;
}>;

export const fileParts: FileParts = {};
