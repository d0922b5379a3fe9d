/*
 * Starts `saveAll` for the given files and shows its progress, as an icon in the viewer or as a
 * text button elsewhere. Both forms share one `useBusy` state.
 */
import { Download, FolderDown } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { mediaWords } from './media-words.ts';
import { saveAll } from './save-all.ts';
import { useBusy } from './use-busy.ts';

type SaveAllButtonProps = { files: readonly FileInfo[]; inViewer?: boolean };

export function SaveAllButton({ files, inViewer = false }: SaveAllButtonProps) {
  // The failure text names the files without a number; it serves only errors that bring no words.
  const { busy, start } = useBusy(
    (tell) => saveAll(files, tell),
    translate('The {what} could not be saved.', { what: mediaWords(files) }),
  );
  const name = translate('Save all {what}', { what: mediaWords(files, files.length) });
  // `busy` is an empty string until the first progress arrives, so the label falls back to the
  // name while the comparison with null already blocks a second press.
  if (inViewer) {
    return (
      <IconButton
        label={busy || name}
        title={name}
        icon={busy !== null ? <Spinner /> : <FolderDown />}
        disabled={busy !== null}
        onClick={start}
      />
    );
  }
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={<Download />}
      busy={busy !== null}
      aria-label={busy || name}
      onClick={start}
    >
      {busy || translate('Save all {n}', { n: files.length })}
    </Button>
  );
}
