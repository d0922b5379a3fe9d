/*
 * Lists the files found in a conversation, each with its message's byline and a button that leads
 * to that message. `FoundFiles` decides which files the viewer can show and keeps the one that is
 * open; `FileRow` turns that into a button, a download link or a plain row. The viewer gets all
 * viewable files of the list, so the person can go from one to the next.
 */
import { type ReactNode, useState } from 'react';
import type { SharedFile } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind, KIND_LABELS } from '#shared/vocabulary/files.ts';
import { FileDownloadLink } from '#web/files/public/file-download-link.tsx';
import { isViewerFile } from '#web/files/public/file-groups.ts';
import { FileThumb } from '#web/files/public/file-thumb.tsx';
import { FileViewer } from '#web/files/public/file-viewer.tsx';
import { formatFileSize } from '#web/foundation/format.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { translate } from '#web/foundation/words.ts';
import { HighlightWords } from '../public/highlight-words.tsx';
import style from './find.module.css';
import { HitByline, type ShowHit, ShowMessageButton } from './hits.tsx';

type FoundFilesProps = {
  files: readonly SharedFile[];
  /**
   * Empty means that nobody searches: then the files are all that was shared, and an empty list
   * gets a different sentence.
   */
  words: string;
  /** Of the conversation. */
  name: string;
  onShow: ShowHit;
};

export function FoundFiles({ files, words, name, onShow }: FoundFilesProps) {
  const isGuest = useIsGuest();
  // The file that the viewer opened with; `null` keeps it closed.
  const [viewed, setViewed] = useState<FileInfo | null>(null);
  // These are the same objects as in `files`, not copies: the rows and the viewer's start find a
  // file by identity. The place counts among the viewable ones alone: if the second of three files
  // is not viewable, the third starts at 1.
  const viewable = files.map(({ file }) => file).filter((file) => isViewerFile(file, isGuest));
  if (files.length === 0) {
    return (
      <p>
        {words
          ? translate(
              'No file here has those words in its name or its message. Try fewer or different words.',
            )
          : translate('No files have been shared in {name} yet.', { name })}
      </p>
    );
  }
  return (
    <>
      <ul
        aria-label={files.length === 1 ? translate('1 file') : translate('{n} files', { n: files.length })}
        className={style.hits}
      >
        {files.map((hit) => {
          const { file, messageId } = hit;
          // The key needs both ids, since one file can be in several messages. The button to the
          // message stands beside the row, not in it, because a button or link must not hold
          // another.
          return (
            <li key={`${messageId} ${file.id}`}>
              <FileRow file={file} onView={viewable.includes(file) ? () => setViewed(file) : undefined}>
                <FileThumb file={file} />
                <span className={style.lines}>
                  <span dir="auto" className={style.name}>
                    <HighlightWords text={file.name} words={words} />
                  </span>
                  <small>
                    {translate(KIND_LABELS[fileKind(file)])} · {formatFileSize(file.size)}
                    {file.scan === 'pending' && translate(' · being checked for viruses, opens shortly')}
                  </small>
                  <HitByline hit={hit} />
                  {hit.text && (
                    <span dir="auto" className={style.text}>
                      <HighlightWords text={hit.text} words={words} />
                    </span>
                  )}
                </span>
              </FileRow>
              <ShowMessageButton hit={hit} what={file.name} onShow={onShow} />
            </li>
          );
        })}
      </ul>
      {viewed && (
        <FileViewer files={viewable} start={viewable.indexOf(viewed)} onClose={() => setViewed(null)} />
      )}
    </>
  );
}

/**
 * `onView` must be passed even when it is `undefined`: that is how a row learns that the viewer
 * does not take its file.
 */
type FileRowProps = { file: FileInfo; onView: (() => void) | undefined; children: ReactNode };

/** What is still being checked cannot be opened. */
function FileRow({ file, onView, children }: FileRowProps) {
  // Comes before the question of how to open it, so a file that is being checked or still arriving
  // gets neither button nor download, even with `onView` given.
  if (file.scan === 'pending' || file.arriving) return <div className={style.hit}>{children}</div>;
  if (!onView) {
    return (
      <FileDownloadLink file={file} className={style.hit}>
        {children}
      </FileDownloadLink>
    );
  }
  // The label replaces the row's whole content for screen readers, so it repeats kind and size;
  // byline and message text are not read out with the button.
  const name = translate('Open {name}, {kind}, {size}', {
    name: file.name,
    kind: translate(KIND_LABELS[fileKind(file)]),
    size: formatFileSize(file.size),
  });
  return (
    <button type="button" aria-label={name} className={style.hit} onClick={onView}>
      {children}
    </button>
  );
}
