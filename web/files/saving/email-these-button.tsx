/*
 * Fetches the stored files one after another, hands them to a new e-mail and shows the progress as
 * the button's label. `useBusy` holds that progress and turns a failure into a toast.
 */
import { Mail } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { MAX_MESSAGE_FILES } from '#shared/vocabulary/files.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { fileUrl } from '../public/file-addresses.ts';
import { emailFiles, useCanEmailFiles } from '../public/sending/email-files.ts';
import { asSaveItem, fetchAsFile } from './fetch-file.ts';
import { mediaWords } from './media-words.ts';
import { useBusy } from './use-busy.ts';

/** Takes the files into a new e-mail. */
export function EmailTheseButton({ files }: { files: readonly FileInfo[] }) {
  const canEmail = useCanEmailFiles();
  const isGuest = useIsGuest();
  // Files still being scanned or still arriving are left out before the limit is applied, so they
  // take no room from others.
  const there = files.filter(({ scan, arriving }) => scan !== 'pending' && !arriving);
  const sent = there.slice(0, MAX_MESSAGE_FILES);
  const { busy, start } = useBusy(async (tell) => {
    const attached: File[] = [];
    for (const [index, file] of sent.entries()) {
      tell(translate('Getting {n} of {total}…', { n: index + 1, total: sent.length }));
      // Without a native host the address is undefined, and the default of `fetchStored` steps in.
      attached.push(await fetchAsFile(asSaveItem(file), await nativeHost?.localUrl(fileUrl(file))));
    }
    emailFiles(attached);
    // Compares with `there`, so files left out as unready do not cause this message.
    return there.length > sent.length
      ? translate('Only the first {n} files are sent.', { n: sent.length })
      : undefined;
  }, translate('The file could not be fetched.'));
  // Stands after the hooks, which React needs in the same order at each render.
  if (!canEmail || isGuest || sent.length === 0) return null;
  const label = busy || translate('Email {what}', { what: mediaWords(sent, sent.length) });
  return (
    <Button variant="ghost" size="sm" icon={<Mail />} busy={busy !== null} onClick={start}>
      {label}
    </Button>
  );
}
