/*
 * Gathers files for `uploads` in one of two ways. Where the native host can list recent photos or
 * is Android, a press opens a sheet that is loaded on demand and gets `uploads` itself. Elsewhere
 * the press is passed on to a hidden file input, whose change handler adds the files.
 */
import { Paperclip } from 'lucide-react';
import { type RefObject, useRef, useState } from 'react';
import { nativeHost } from '#web/foundation/host.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { attachMark } from '../../tray/go-on-from.ts';
import type { Uploads } from './uploads.ts';

const AttachSheet = onDemand(async () => (await import('../../attaching/attach-sheet.tsx')).AttachSheet);

type AttachButtonProps = {
  uploads: Pick<Uploads, 'add' | 'refuse'>;
  /** Of the file chooser. */
  id?: string;
  size?: 'sm' | 'md';
  /** Gets the focus once files are chosen, where there is a keyboard: words come next, or Enter sends. */
  box?: RefObject<HTMLTextAreaElement | null>;
};

export function AttachButton({ uploads, id, size, box }: AttachButtonProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const [isAsking, setAsking] = useState(false);
  // In a plain browser `nativeHost` is empty, so both comparisons are false and the file input is
  // used.
  const hasSheet = nativeHost?.recentPhotos !== undefined || nativeHost?.platform === 'android';
  return (
    <>
      <IconButton
        label={translate('Attach files')}
        icon={<Paperclip />}
        size={size}
        {...attachMark}
        onClick={() => (hasSheet ? setAsking(true) : chooser.current?.click())}
      />
      {isAsking && <AttachSheet uploads={uploads} onClose={() => setAsking(false)} />}
      <input
        ref={chooser}
        id={id}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // Spread into an array first, because emptying the input below also empties its own
          // list.
          uploads.add([...(currentTarget.files ?? [])]);
          // So that the same file can be chosen again.
          currentTarget.value = '';
          // On a touch screen, focus would bring up the on-screen keyboard.
          if (matchMedia('(hover: hover)').matches) box?.current?.focus();
        }}
      />
    </>
  );
}
