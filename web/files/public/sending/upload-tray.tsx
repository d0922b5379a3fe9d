/*
 * Draws what a composer's `Uploads` hold: a question about a big video, one row for each file, and
 * notes on what was left out or is too large. What people press goes back to the actions in
 * `uploads`, and the list's next state draws the tray anew. The tray's own state is only the
 * picture that is open in the viewer. For an e-mail it also compares the files' total size with
 * two limits.
 */
import { type ReactNode, useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { bytesThatFit, MAX_EMAIL_FILES_BYTES } from '#shared/vocabulary/files.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import type { DropNote } from '../../drop/folder-walk.ts';
import { NameWithQimoButton } from '../../naming/name-with-qimo-button.tsx';
import type { NamingContext } from '../../queries.ts';
import { goOnFrom } from '../../tray/go-on-from.ts';
import { UploadRow } from '../../tray/upload-row.tsx';
import style from '../../tray/upload-tray.module.css';
import { isPictureSlide } from '../file-groups.ts';
import { FileViewer } from '../file-viewer.tsx';
import { isOverEmailTotal, type Uploads } from './uploads.ts';

/**
 * The sheet's module is imported only when it is needed, as few texts get a video that raises a
 * question.
 */
const BigVideoSheet = onDemand(
  async () => (await import('../../attaching/big-video-sheet.tsx')).BigVideoSheet,
);

type UploadTrayProps = {
  uploads: Uploads;
  /** Where the files go into an e-mail: the largest one that its mailbox sends. */
  email?: { limitBytes?: number };
  /** Where the files go, for Halvo Qimo to name them by. Read when somebody asks for names. */
  naming?: () => NamingContext;
};

/** What is attached to a text, and how each file gets on. */
export function UploadTray({ uploads, email, naming }: UploadTrayProps) {
  const { items, count, failed, leftOut, note, asking } = uploads;
  // The viewer pages through these, in the order of the rows. They are the items' own `file`
  // objects, not copies, because `includes` and `indexOf` below find them by identity.
  const pictures = items.flatMap(({ state, kind, file }) =>
    state === 'ready' && kind === 'file' && file?.viewable && isPictureSlide(file) ? [file] : [],
  );
  const [shown, setShown] = useState<FileInfo>();
  // A tray without rows can still have something to say: a dropped folder with nothing but hidden
  // files gives a `note` while `count` is 0.
  if (count === 0 && leftOut === 0 && !note && !asking) return null;
  // The sheet has the question's key, so the next video starts with a fresh sheet instead of the
  // last one's state. Of the notes on too many files, a list with `links` names `cap`, and one
  // without names `max`.
  return (
    <div className={style.tray}>
      {asking && (
        <BigVideoSheet
          key={asking.key}
          video={asking}
          canLink={uploads.canLinkBig(asking.file)}
          onChoose={(choice) => uploads.answer(asking.key, choice)}
        />
      )}
      {count > 0 && (
        <>
          <header>
            <span>{howMany(uploads)}</span>
            {failed && (
              <button
                type="button"
                className={text.link}
                onClick={(event) => {
                  // The rows are searched before `removeFailed` changes the list, starting from
                  // the pressed button, which goes away itself once nothing is failed. The first
                  // row that has not failed is handed on; if all have failed, it is null, as for
                  // "Remove all".
                  const tray = event.currentTarget.closest('header')?.parentElement;
                  goOnFrom(event, tray?.querySelector('li:not([data-state="failed"])'));
                  uploads.removeFailed();
                }}
              >
                {translate('Remove failed')}
              </button>
            )}
            {naming && <NameWithQimoButton uploads={uploads} context={naming} />}
            <button
              type="button"
              className={text.link}
              onClick={(event) => {
                goOnFrom(event, null);
                uploads.removeAll();
              }}
            >
              {translate('Remove all')}
            </button>
          </header>
          <ul aria-label={translate('Files to send')}>
            {items.map((item) => (
              <UploadRow
                key={item.key}
                item={item}
                uploads={uploads}
                onShow={item.file && pictures.includes(item.file) ? () => setShown(item.file) : undefined}
              />
            ))}
          </ul>
        </>
      )}
      {shown && (
        <FileViewer files={pictures} start={pictures.indexOf(shown)} onClose={() => setShown(undefined)} />
      )}
      {email && <EmailSize uploads={uploads} limit={bytesThatFit(email.limitBytes)} />}
      {failed && (
        <Note>{translate('Remove the file that didn’t upload, or try it again, before you send.')}</Note>
      )}
      {note && <FolderNotes note={note} />}
      {(note?.overLimit || (uploads.links && leftOut > 0)) && (
        <Note>{translate('Only the first {n} files were added.', { n: uploads.cap })}</Note>
      )}
      {!uploads.links && leftOut > 0 && (
        <Note>{translate('Send up to {n} files at a time.', { n: uploads.max })}</Note>
      )}
    </div>
  );
}

/** An e-mail waits for all of them, and most may be out of sight. */
function howMany({ items, count, busy }: Uploads): string {
  if (count === 1) return translate('1 file');
  // Only ready files count here, while `count` has the failed ones too. With one ready, one on its
  // way and one failed it reads "1 of 3 uploaded"; when the second arrives, `busy` ends and it
  // reads "2 files".
  const n = items.filter(({ state }) => state === 'ready').length;
  return busy
    ? translate('{n} of {total} uploaded', { n, total: count })
    : translate('{n} files', { n: count });
}

const Note = ({ children }: { children: ReactNode }) => <p role="status">{children}</p>;

/**
 * The two limits are checked from the harder one down: above the total for one e-mail nothing but
 * removing files helps, so that is an alert and hides the milder note about a download link.
 * Failed files are not part of `totalBytes`.
 */
function EmailSize({ uploads, limit }: { uploads: Uploads; limit: number }) {
  if (isOverEmailTotal(uploads)) {
    // From bytes to MB of 1024 × 1024 bytes: 26,214,400 would read as 25.
    const n = MAX_EMAIL_FILES_BYTES / 1024 / 1024;
    return (
      <p role="alert" className={style.bad}>
        {translate('Files on one email can be up to {n} MB together. Remove some to send.', { n })}
      </p>
    );
  }
  // Files that fill the mailbox's limit exactly still go as attachments.
  if (uploads.totalBytes <= limit) return null;
  return (
    <Note>
      {translate(
        'Together these files are {size}. This mailbox attaches up to {limit}, so they will go as a download link in the email. The link works for 7 days.',
        { size: formatFileSize(uploads.totalBytes), limit: formatFileSize(limit) },
      )}
    </Note>
  );
}

function FolderNotes({ note: { leftOut, folderOnly } }: { note: DropNote }) {
  // A reason with a count of 0 becomes `false` and is filtered out. With 3 hidden and 0 of another
  // kind, one reason remains and the sum in front of it is 3.
  const reasons = [
    leftOut.hidden > 0 && translate('{n} hidden or system', { n: leftOut.hidden }),
    leftOut.kind > 0 && translate('{n} of a kind Halvo Varno does not keep', { n: leftOut.kind }),
  ].filter(Boolean);
  return (
    <>
      {folderOnly && (
        <Note>
          {translate('That is a folder. Drag the files inside it, or use a browser that can read folders.')}
        </Note>
      )}
      {reasons.length > 0 && (
        <Note>
          {translate('{n} left out from folders: {reasons}', {
            n: leftOut.hidden + leftOut.kind,
            reasons: withCommas(reasons),
          })}
        </Note>
      )}
    </>
  );
}
