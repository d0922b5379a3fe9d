/*
 * Shows a small, lazily loaded picture for a viewable file whose scan is no longer pending, and
 * otherwise a sign with the file's kind under it.
 */
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { FilePicture } from '../tiles/file-picture.tsx';
import { FileSign } from './file-sign.tsx';
import style from './file-thumb.module.css';

/** A small square for lists of files. */
export function FileThumb({ file }: { file: FileInfo }) {
  const hasPicture = file.viewable && file.scan !== 'pending';
  return (
    <span className={style.thumb}>
      {hasPicture ? (
        <FilePicture file={file} small loading="lazy" />
      ) : (
        <FileSign kind={fileKind(file)} named />
      )}
    </span>
  );
}
