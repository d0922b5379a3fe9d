import { Paperclip } from 'lucide-react';
import { type RefObject, useRef } from 'react';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { Uploads } from './uploads.ts';

type AttachButtonProps = {
  uploads: Pick<Uploads, 'add'>;
  /** Of the file chooser. */
  id?: string;
  size?: 'sm' | 'md';
  /** Gets the focus once files are chosen, where there is a keyboard: words come next, or Enter sends. */
  box?: RefObject<HTMLTextAreaElement | null>;
};

export function AttachButton({ uploads, id, size, box }: AttachButtonProps) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <IconButton
        label={translate('Attach files')}
        icon={<Paperclip />}
        size={size}
        onClick={() => chooser.current?.click()}
      />
      <input
        ref={chooser}
        id={id}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          uploads.add([...(currentTarget.files ?? [])]);
          // So that the same file can be chosen again.
          currentTarget.value = '';
          if (matchMedia('(hover: hover)').matches) box?.current?.focus();
        }}
      />
    </>
  );
}
