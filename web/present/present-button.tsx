import { Presentation } from 'lucide-react';
import { useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { useSaveMarkedCopy } from '#web/files/public/pages/save-marked-copy.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

const PresenterDialog = onDemand(
  async () => (await import('./presenting/presenter-dialog.tsx')).PresenterDialog,
);

type PresentButtonProps = {
  file: FileInfo;
  /** Beside a document, with words. */
  inChat?: boolean;
};

/** Presents a file to everybody who follows live. */
export function PresentButton({ file, inChat = false }: PresentButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const saveCopy = useSaveMarkedCopy();
  const look = {
    'aria-label': translate('Present {name}', { name: file.name }),
    title: translate('Present'),
    icon: <Presentation />,
    onClick: () => setOpen(true),
  };
  return (
    <>
      {inChat ? (
        <Button {...look} variant="secondary" size="sm">
          {translate('Present')}
        </Button>
      ) : (
        <IconButton {...look} label={look['aria-label']} />
      )}
      {isOpen && (
        <PresenterDialog file={file} saveCopy={(copy) => saveCopy(copy)} onClose={() => setOpen(false)} />
      )}
    </>
  );
}
