/*
 * Shows a file as one line whose behaviour depends on how far the file has come. While it is being
 * sent or was lost, the chip carries the words of `useSending` and perhaps a retry button. While
 * it is being checked it is plain text, and after that it is either a button that opens or a link
 * that downloads. `Content` draws the same inside for all of these.
 */
import { CircleAlert, Download } from 'lucide-react';
import type { ReactNode } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind, KIND_LABELS } from '#shared/vocabulary/files.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate, withDots } from '#web/foundation/words.ts';
import { FileDownloadLink } from '../public/file-download-link.tsx';
import { FileSign } from '../public/file-sign.tsx';
import { useSending } from '../sending/use-sending.ts';
import { retryUpload } from '../uploads/upload-store.ts';
import style from './file-chip.module.css';

type FileChipProps = { file: FileInfo; onOpen?: () => void };

/** One file with its name, kind and size. Without `onOpen` a press saves it. */
export function FileChip({ file, onOpen }: FileChipProps) {
  const sending = useSending(file);
  const facts = [translate(KIND_LABELS[fileKind(file)]), formatFileSize(file.size)];
  // While there is something to tell of the sending, its state decides and `file.scan` is not
  // asked. A file that is `coming` with a `pending` scan therefore counts as checked here and
  // shows its percentage instead of the line about viruses.
  const isChecked = sending ? sending.state !== 'checking' : file.scan !== 'pending';
  if (!isChecked) facts.push(translate('being checked for viruses, opens shortly'));
  else if (file.scan === 'not_scanned') facts.push(translate('not virus-scanned (development)'));

  // A file in `checking` passes this by and shows its kind and size below, with the note on the
  // check.
  if (sending && isChecked) {
    const { state, words, upload } = sending;
    return (
      <span className={style.chip}>
        <Content file={file} isLost={state === 'lost'}>
          {words}
        </Content>
        {upload?.canRetry && (
          <button type="button" className={text.link} onClick={() => retryUpload(upload.key)}>
            {translate('Try again')}
          </button>
        )}
      </span>
    );
  }
  const content = <Content file={file}>{withDots(facts)}</Content>;
  // Until the check is over there is nothing to press, neither to open nor to save.
  if (!isChecked) return <span className={style.chip}>{content}</span>;
  if (onOpen) {
    const { name, size } = file;
    // The `aria-label` replaces the button's content for screen readers, so kind and size are
    // repeated in it.
    return (
      <button
        type="button"
        className={classes(style.chip, style.active)}
        title={translate('Open {name}', { name })}
        aria-label={translate('Open {name}, {kind}, {size}', {
          name,
          kind: translate(KIND_LABELS[fileKind(file)]),
          size: formatFileSize(size),
        })}
        onClick={onOpen}
      >
        {content}
      </button>
    );
  }
  return (
    <FileDownloadLink file={file} className={classes(style.chip, style.active)}>
      {content}
      <Download />
    </FileDownloadLink>
  );
}

function Content({ file, isLost, children }: { file: FileInfo; isLost?: boolean; children: ReactNode }) {
  return (
    <>
      <span className={style.sign}>{isLost ? <CircleAlert /> : <FileSign kind={fileKind(file)} />}</span>
      <span className={style.words}>
        <span className={text.clip} dir="auto" title={file.name}>
          {file.name}
        </span>
        <small className={text.clip}>{children}</small>
      </span>
    </>
  );
}
