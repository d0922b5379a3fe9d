/*
 * Shows a message's picture while it is still under way, and nothing once `useSending` has nothing
 * more to tell. The state from that hook picks one of three forms: a button that resumes, a ring
 * with a stop button, or a plain tile with words. Resuming and stopping go to the upload store by
 * the upload's key.
 */
import { X } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { formatFileSize } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { FileSign } from '../public/file-sign.tsx';
import { retryUpload, stopUpload } from '../uploads/upload-store.ts';
import { SendingRing } from './sending-ring.tsx';
import style from './sending-tile.module.css';
import { useSending } from './use-sending.ts';

/** A picture or video of a message that is still on its way. */
export function SendingTile({ file }: { file: FileInfo }) {
  const sending = useSending(file);
  if (!sending) return null;
  const { state, words, percent, received, upload } = sending;
  // A lost file shows its sign even if this device still has a preview.
  const preview = state !== 'lost' && upload?.preview;
  const picture = preview ? <img src={preview} alt="" /> : <FileSign kind={fileKind(file)} />;

  // `useSending` gives this state only when the upload can be retried, so the whole tile may serve
  // as the button.
  if (state === 'stopped' && upload) {
    return (
      <button
        type="button"
        className={classes(style.tile, style.dimmed)}
        onClick={() => retryUpload(upload.key)}
      >
        {picture}
        <small>{words}</small>
      </button>
    );
  }
  if (state === 'own' && upload) {
    const { key } = upload;
    // In whole MiB: 5,767,168 bytes are 5.5 and show as 6.
    const done = Math.round(received / 1024 / 1024);
    return (
      <div className={classes(style.tile, style.dimmed)}>
        {picture}
        <SendingRing percent={percent} name={file.name} />
        <IconButton
          size="sm"
          label={translate('Stop sending')}
          icon={<X />}
          className={style.stop}
          onClick={() => stopUpload(key)}
        />
        <small>{translate('Sending · {done} of {total}', { done, total: formatFileSize(file.size) })}</small>
      </div>
    );
  }
  // What remains is `lost`, `checking` and `coming`, where this device has nothing to stop or
  // resume. Only a loss is announced as an alert.
  return (
    <div className={style.tile}>
      {picture}
      <small role={state === 'lost' ? 'alert' : undefined}>{words}</small>
    </div>
  );
}
