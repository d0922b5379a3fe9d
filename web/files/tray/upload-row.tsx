/*
 * Draws one attachment of a composer: its picture, name, progress and a button that removes it.
 * What is shown follows from the item's `state` and `kind`, while renaming, retrying, removing and
 * setting a link's lifetime go to `uploads` by the item's key. For a link under way, `Percent`
 * reads the bytes from the upload store itself. The item does not carry that count, so the rest of
 * the row need not be drawn again with each piece.
 */
import { Link, TriangleAlert, X } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import {
  DEFAULT_LINK_MINUTES,
  fileKind,
  kindFromName,
  LINK_MINUTES_CHOICES,
} from '#shared/vocabulary/files.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { thumbUrl } from '../public/file-addresses.ts';
import { FileSign } from '../public/file-sign.tsx';
import type { Uploads } from '../public/sending/uploads.ts';
import { LocalPicture } from '../tiles/file-picture.tsx';
import type { UploadItem } from '../uploads/attachment.ts';
import { getUpload, subscribeUploads } from '../uploads/upload-store.ts';
import { FileName } from './file-name.tsx';
import { goOnFrom } from './go-on-from.ts';
import style from './upload-tray.module.css';

type RowProps = { item: UploadItem; uploads: Uploads };

type UploadRowProps = RowProps & {
  /** Shows the picture over the whole window; only for pictures that are there. */
  onShow: (() => void) | undefined;
};

export function UploadRow({ item, uploads, onShow }: UploadRowProps) {
  const { key, kind, name, state, canRetry } = item;
  // These two states share the spinner; they differ only in the text from `progressText`.
  const isBusy = state === 'uploading' || state === 'preparing';
  return (
    <li data-state={state}>
      <span className={classes(style.picture, isBusy && style.busy)}>
        {onShow ? (
          <button type="button" title={translate('Show {name} bigger', { name })} onClick={onShow}>
            <Picture item={item} />
          </button>
        ) : (
          <Picture item={item} />
        )}
        {isBusy && <Spinner />}
      </span>
      <span className={style.words}>
        {state === 'ready' && kind === 'file' && item.file ? (
          <FileName name={name} rename={(stem) => uploads.rename(key, stem)} />
        ) : (
          <span className={text.clip} dir="auto" title={name}>
            {name}
          </span>
        )}
        <small key={state} role={{ failed: 'alert', preparing: 'status' }[state as string]}>
          {state === 'uploading' && kind === 'link' ? <Percent {...item} /> : progressText(item)}
        </small>
        {state === 'failed' && canRetry && (
          <button type="button" className={text.link} onClick={() => uploads.retry(key)}>
            {translate('Try again')}
          </button>
        )}
      </span>
      <IconButton
        size="sm"
        label={translate('Remove {name}', { name })}
        icon={<X />}
        onClick={(event) => {
          const row = event.currentTarget.closest('li');
          // Has to come before `remove`, while this row and its neighbours are still in the page.
          // The next row is preferred, then the previous one; with neither, `goOnFrom` looks for
          // the button that attaches files.
          goOnFrom(event, row?.nextElementSibling ?? row?.previousElementSibling);
          uploads.remove(key);
        }}
      />
      {kind === 'link' && state !== 'failed' && <Lifetime item={item} uploads={uploads} />}
    </li>
  );
}

function Picture({ item: { kind, name, state, file, preview } }: { item: UploadItem }) {
  if (state === 'failed') return <TriangleAlert className={style.failed} />;
  if (kind === 'link') return <Link />;
  // The local preview comes first, as it needs no request. A thumbnail of the server is asked for
  // only if the stored file is `viewable`; otherwise the sign below stands in.
  const address = preview ?? (file?.viewable && thumbUrl(file));
  if (address) return <LocalPicture address={address} />;
  // Before there is a stored file, only the name can tell the kind.
  return <FileSign kind={file ? fileKind(file) : kindFromName(name)} named />;
}

const TEN_MIB = 10 * 1024 * 1024;

function Percent({ upload = '', size }: UploadItem) {
  // An upload that has no entry in the store counts as 0 bytes.
  const received = useSyncExternalStore(subscribeUploads, () => getUpload(upload)?.received ?? 0);
  // Rounded down, so 999 of 1000 bytes are 99 and 100 appears only when all has arrived. An empty
  // file stays at 0 instead of dividing by zero.
  const n = size > 0 ? Math.min(100, Math.floor((received / size) * 100)) : 0;
  return translate('Uploading {n}%…', { n });
}

/**
 * Failure and preparation are answered before the size is formatted, since their texts do not use
 * it. Links that are uploading do not get here: the row shows `Percent` for them.
 */
function progressText({ kind, state, size, progress, error }: UploadItem): string {
  if (state === 'failed') return error ?? translate('Not added.');
  if (state === 'preparing') return progress ?? translate('Getting it ready…');
  const sizeText = formatFileSize(size);
  if (state === 'uploading') {
    // Exactly 10 MiB, which is 10,485,760 bytes, still goes without its size; one byte more shows
    // it.
    return size > TEN_MIB ? translate('Uploading {size}…', { size: sizeText }) : translate('Uploading…');
  }
  return kind === 'link' ? `${sizeText} · ${translate('Temporary link')}` : sizeText;
}

/**
 * The type asks for a label for each of `LINK_MINUTES_CHOICES`, so a new choice without one does
 * not compile. These are keys, translated only when the options are drawn.
 */
const LIFETIMES: Record<(typeof LINK_MINUTES_CHOICES)[number], Word> = {
  30: wordKey('30 minutes'),
  120: wordKey('2 hours'),
  720: wordKey('12 hours'),
  1440: wordKey('24 hours'),
  2880: wordKey('48 hours'),
};

function Lifetime({ item, uploads }: RowProps) {
  const tellFailure = useFailureToast();
  // Failures end here as a toast, which is why the caller can drop the promise. The box shows
  // `item.minutes`, so a choice stays visible only once the item has taken it over.
  const choose = (minutes: number) => uploads.setMinutes(item.key, minutes).catch(tellFailure);
  return (
    <label>
      {translate('Link expires after')}
      <select
        value={item.minutes ?? DEFAULT_LINK_MINUTES}
        onChange={({ target }) => void choose(Number(target.value))}
      >
        {LINK_MINUTES_CHOICES.map((minutes) => (
          <option key={minutes} value={minutes}>
            {translate(LIFETIMES[minutes])}
          </option>
        ))}
      </select>
    </label>
  );
}
