/*
 * Builds the buttons in the viewer's bar for the file on show: present, mark up, share, save all,
 * download. `FileTools` decides which of them apply, from the file's kind, its scan, the guest's
 * rights and whether a native host is there. Markup and sharing each run inside `useBusy`, which
 * gives the spinner and takes the words for a failure. In the browser both get the file's bytes
 * through `fetchBlob`, while a native host is handed the address and does the work itself.
 */
import { Download, PencilLine, Share } from 'lucide-react';
import { useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { downloadName, fileKind, presentableKinds } from '#shared/vocabulary/files.ts';
import { fetchHeard } from '#web/foundation/fetch-whole.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import buttons from '#web/foundation/ui/button.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileParts } from '../features.ts';
import type { MarkupInput } from '../markup/markup-input.ts';
import { downloadFile } from '../public/download-file.ts';
import { fileUrl, fullViewUrl } from '../public/file-addresses.ts';
import { canShareFiles, isMediaFile } from '../public/file-groups.ts';
import { useSaveMarkedCopy } from '../public/pages/save-marked-copy.ts';
import { asSaveItem } from '../saving/fetch-file.ts';
import { offerToShare } from '../saving/save-all.ts';
import { SaveAllButton } from '../saving/save-all-button.tsx';
import { useBusy } from '../saving/use-busy.ts';

type FileToolsProps = { file: FileInfo; files: readonly FileInfo[]; onClose: () => void };

/** What one can do with the file that the viewer shows. */
export function FileTools({ file, files, onClose }: FileToolsProps) {
  const { PresentButton, SupportShowToggle } = fileParts;
  const isGuest = useIsGuest();
  // Counted over all files of the viewer, not the one on show: saving all is offered from two
  // photos or videos on.
  const media = files.filter(isMediaFile);
  const isPresentable = presentableKinds.includes(file.kind) && file.scan !== 'pending' && !isGuest;
  // A native host always gets the share button and never the download link below; a browser gets
  // the link, and sharing if it can share files.
  const canShare = nativeHost !== null || canShareFiles();
  // The keys hold the file's id, so going to another file makes new buttons: an open markup dialog
  // or a spinner does not pass over to the next file.
  return (
    <>
      {PresentButton && isPresentable && <PresentButton file={file} />}
      {canMarkUp(file) && <MarkUpButton key={`draw ${file.id}`} file={file} onAttached={onClose} />}
      {canShare && <ShareFileButton key={`share ${file.id}`} file={file} />}
      {media.length > 1 && <SaveAllButton files={media} inViewer />}
      {!nativeHost && (
        <a
          href={fileUrl(file)}
          download={savedAs(file)}
          aria-label={translate('Download {name}', { name: file.name })}
          title={translate('Download')}
          className={buttons.icon}
        >
          <Download />
        </a>
      )}
      {SupportShowToggle && <SupportShowToggle file={file} />}
    </>
  );
}

const savedAs = (file: FileInfo) => downloadName(file.name, fileKind(file));

/**
 * A PDF needs no `viewable`, other kinds do. A viewable JPEG passes, a GIF does not, and nothing
 * passes while its scan is pending.
 */
const canMarkUp = (file: FileInfo) =>
  file.scan !== 'pending' && (file.kind === 'pdf' || (file.viewable && file.kind !== 'gif'));

const MarkupDialog = onDemand(async () => (await import('../markup/markup-dialog.tsx')).MarkupDialog);

type MarkUpButtonProps = { file: FileInfo; onAttached: () => void };

function MarkUpButton({ file, onAttached }: MarkUpButtonProps) {
  const { name } = file;
  const saveCopy = useSaveMarkedCopy();
  // Set means that the dialog is open. A native host with `markUp` never sets it, as that path
  // returns first.
  const [input, setInput] = useState<MarkupInput>();
  const { busy, start } = useBusy(async () => {
    const isPdf = file.kind === 'pdf';
    if (nativeHost?.markUp) {
      // The host does the drawing and gives back the copy. Without one there is nothing to save,
      // and the viewer stays open.
      const copy = await nativeHost.markUp(fileUrl(file), savedAs(file));
      if (copy) await saveCopy(copy, onAttached);
      return;
    }
    // In all its detail, or small print would be lost in the copy.
    const address = isPdf ? fileUrl(file) : fullViewUrl(file);
    // Fetched before the dialog opens, so a failure is told by `useBusy` and the dialog never
    // starts without its file.
    const blob = await fetchBlob(address);
    setInput({ kind: isPdf ? 'pdf' : 'picture', blob, name: savedAs(file) });
  }, translate('The file could not be opened for markup.'));
  return (
    <>
      <IconButton
        label={translate('Mark up {name}', { name })}
        title={translate('Mark up')}
        icon={busy !== null ? <Spinner /> : <PencilLine />}
        disabled={busy !== null}
        onClick={start}
      />
      {input && (
        <MarkupDialog
          input={input}
          onSave={(copy) => saveCopy(copy, onAttached)}
          onClose={() => setInput(undefined)}
        />
      )}
    </>
  );
}

/**
 * Gives the whole file or throws a `UserError`; callers need not look at a status.
 */
async function fetchBlob(address: string): Promise<Blob> {
  // Without a host, or when the host has no local address for it, the address is used as it is.
  const local = (await nativeHost?.localUrl(address)) ?? address;
  // A failed request becomes null, whose status is undefined and so not 200: one test covers it
  // and each unwanted status, a 206 or 304 included.
  const answer = await fetchHeard(local, { credentials: 'same-origin' }).catch(() => null);
  if (answer?.status !== 200) throw new UserError(translate('The file could not be fetched.'));
  return answer.content.blob();
}

function ShareFileButton({ file }: { file: FileInfo }) {
  const { name } = file;
  const { busy, start } = useBusy(async () => {
    // The host opens the file from its address, so the bytes are not fetched here.
    if (nativeHost) {
      await nativeHost.openFile(fileUrl(file), savedAs(file));
      return;
    }
    const item = asSaveItem(file);
    // Name and type come from the save item, not from the answer's headers, so the shared file and
    // the downloaded one are called the same.
    const shared = new File([await fetchBlob(fileUrl(file))], item.name, { type: item.mime });
    // When the offer to share comes to nothing, the bytes already here are saved as a download
    // instead of being fetched again.
    if (!(await offerToShare([shared], name))) downloadFile(shared, shared.name);
  }, translate('The file could not be shared.'));
  return (
    <IconButton
      label={translate('Share {name}', { name })}
      title={nativeHost ? translate('Share or save') : translate('Share')}
      icon={busy !== null ? <Spinner /> : <Share />}
      disabled={busy !== null}
      onClick={start}
    />
  );
}
