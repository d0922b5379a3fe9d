/*
 * Offers the ways into filing from a message: a chip for one file, a list of chips for media, and
 * a button for all files together. None of them is offered unless the CRM is connected. A chip is
 * a button while its file has no `crm` record and a link into the CRM once it has one, so the
 * change comes from the file data and not from the drawer. Each control keeps its own state for
 * whether its drawer is open.
 */
import { FolderInput } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { isCrmFilable, splitForCrmFiling } from '#shared/vocabulary/files.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { useIsCrmConnected } from '../public/crm-client.tsx';
import { CrmLinkTo } from '../public/crm-link-to.tsx';
import style from './file-controls.module.css';

/**
 * Both drawers come through a dynamic import, so their code is not part of what a message loads to
 * show its chips.
 */
const FileInCrmDrawer = onDemand(async () => (await import('./file-in-crm-drawer.tsx')).FileInCrmDrawer);
const FileAllInCrmDrawer = onDemand(
  async () => (await import('./file-all-in-crm-drawer.tsx')).FileAllInCrmDrawer,
);

type FileProps = { file: FileInfo };
type FilesProps = { files: readonly FileInfo[] };

/**
 * A file still being scanned gets no chip, whatever else holds. One that is already filed keeps
 * its chip even if it could not be filed now, because the chip is then a link.
 */
const concernsCrm = (file: FileInfo): boolean =>
  file.scan !== 'pending' && (file.crm !== undefined || isCrmFilable(file));

/** Puts one file into the CRM, or leads to it there. */
export function CrmFileChip({ file }: FileProps) {
  const connected = useIsCrmConnected();
  const [isOpen, setOpen] = useState(false);
  const place = useRef<HTMLSpanElement>(null);
  // A ref, as changing it should not render again. It keeps a file that was filed from the outset
  // from pulling the focus to its link.
  const wasOpened = useRef(false);
  const isFiled = file.crm !== undefined;
  // The button that opened the sheet is a link by then.
  useEffect(() => {
    // Noted while the drawer is open; the branch below acts after it has closed.
    if (isOpen) wasOpened.current = true;
    else if (isFiled && wasOpened.current && isFocusLost()) {
      // Searched within `place` because the span outlives the swap from button to link. The focus
      // moves just when it was lost, so somebody who has gone elsewhere is left alone, and the
      // page does not jump.
      place.current?.querySelector('a')?.focus({ preventScroll: true });
    }
  }, [isFiled, isOpen]);
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (!connected || !concernsCrm(file)) return null;
  const look = classes(text.link, style.chip);
  return (
    <span ref={place} className={style.place}>
      {file.crm ? (
        <CrmLinkTo href={file.crm.url} className={look}>
          {translate('In Halvo CRM')}
        </CrmLinkTo>
      ) : (
        <button type="button" className={look} onClick={() => setOpen(true)}>
          {translate('File in Halvo CRM')}
        </button>
      )}
      {isOpen && <FileInCrmDrawer file={file} onClose={() => setOpen(false)} />}
    </span>
  );
}

/** Pictures and films have no chips, so those that the CRM takes are listed here. */
export function CrmMediaList({ files }: FilesProps) {
  const connected = useIsCrmConnected();
  const listed = files.filter(concernsCrm);
  if (!connected || listed.length === 0) return null;
  return (
    <ul className={style.media} aria-label={translate('Save to Halvo CRM')}>
      {listed.map((file) => (
        <li key={file.id}>
          {/* One picture is the one above. */}
          <span className={listed.length > 1 ? text.clip : text.hidden} dir="auto" title={file.name}>
            {file.name}
          </span>
          <CrmFileChip file={file} />
        </li>
      ))}
    </ul>
  );
}

/** Files all of a message at once. */
export function FileAllInCrmButton({ files }: FilesProps) {
  const connected = useIsCrmConnected();
  // Keeps the files as they were at the click, and undefined means closed. The drawer is rendered
  // apart from the button, so it stays open when the last file is filed and the button goes away.
  const [filing, setFiling] = useState<readonly FileInfo[]>();
  const { toFile, already } = splitForCrmFiling(files);
  // At least one file must be left to file, and the message must have more than one that counts.
  // One to file and none filed is left to the chip (1 + 0); one to file and one filed is offered
  // (1 + 1); none to file is not.
  const isOffered = connected && toFile.length > 0 && toFile.length + already.length > 1;
  return (
    <>
      {isOffered && (
        <Button variant="ghost" size="sm" icon={<FolderInput />} onClick={() => setFiling(files)}>
          {translate('File all {n} in Halvo CRM', { n: toFile.length })}
        </Button>
      )}
      {filing && <FileAllInCrmDrawer files={filing} onClose={() => setFiling(undefined)} />}
    </>
  );
}
