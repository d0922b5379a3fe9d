/*
 * Puts a file into the shared presented store when clicked, together with the function that takes
 * a marked copy later. It opens nothing itself: what follows is up to whoever reads the store.
 */
import { Presentation } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { useSaveMarkedCopy } from '#web/files/public/pages/save-marked-copy.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { presented } from './presented.ts';

type PresentButtonProps = {
  file: FileInfo;
  /** Beside a document, with words. */
  inChat?: boolean;
};

/** Presents a file to everybody who follows live. */
export function PresentButton({ file, inChat = false }: PresentButtonProps) {
  const saveCopy = useSaveMarkedCopy();
  const look = {
    'aria-label': translate('Present {name}', { name: file.name }),
    title: translate('Present'),
    icon: <Presentation />,
    // Only the file outlives a reload. This saveCopy doesn't, and presented.ts then puts a plain
    // download in its place.
    onClick: () => presented.set({ file, saveCopy: (copy) => saveCopy(copy) }),
  };
  return inChat ? (
    <Button {...look} variant="secondary" size="sm">
      {translate('Present')}
    </Button>
  ) : (
    <IconButton {...look} label={look['aria-label']} />
  );
}
