/*
 * Renders one of two controls for getting at a file. Without a native host it is a plain link
 * whose `download` attribute carries the name to save under. Inside one it is a button that runs
 * `saveStoredFile` and turns a failure into a toast.
 */
import type { ReactNode } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { downloadName, fileKind } from '#shared/vocabulary/files.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileUrl } from './file-addresses.ts';
import { saveStoredFile } from './save-stored-file.ts';

type FileDownloadLinkProps = { file: FileInfo; className?: string; children: ReactNode };

/** Saves a file; on a phone, where pages cannot save, the app opens it. */
export function FileDownloadLink({ file, className, children }: FileDownloadLinkProps) {
  const toast = useToast();
  const { name } = file;
  const savedAs = downloadName(name, fileKind(file));
  if (!nativeHost) {
    return (
      <a
        href={fileUrl(file)}
        download={savedAs}
        title={translate('Download {name}', { name })}
        className={className}
      >
        {children}
      </a>
    );
  }
  const open = () =>
    saveStoredFile(file).catch((error: unknown) => {
      // An empty message, or a thrown value that is no `Error`, leaves this falsy, so the toast
      // falls back to the general sentence.
      const reason = error instanceof Error && error.message;
      toast(reason || translate('The file could not be opened.'), 'error');
    });
  return (
    <button
      type="button"
      title={translate('Open {name}', { name })}
      className={className}
      onClick={() => void open()}
    >
      {children}
    </button>
  );
}
