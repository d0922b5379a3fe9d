/*
 * Offers the file of a report under its name. The kind of the name decides: a PDF gets a button
 * that opens ReportPdf, other files a plain download link. Viewer and links share the address from
 * addressOf. ReportPdf holds no open state of its own, so whoever renders it takes it away on
 * onClose.
 */
import { Download, X } from 'lucide-react';
import { useId, useState } from 'react';
import { kindFromName } from '#shared/vocabulary/files.ts';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { IconButton, iconButtonLook } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { boardAddress } from '../board-client.ts';
import style from './numbers.module.css';

/**
 * Imported inside the function, so loading this module does not load the viewer yet.
 */
const PdfView = onDemand(async () => (await import('#web/files/public/pages/pdf-view.tsx')).PdfView);

/**
 * The id makes the address; the name is shown, decides the kind and is suggested for saving.
 */
export type ReportFile = { fileId: string; name: string };

/** The board's key opens it: visitors see what is for everyone, too. */
const addressOf = (boardKey: string, fileId: string) =>
  boardAddress(boardKey, `/files/${encodeURIComponent(fileId)}`);

/** A PDF opens over the board, everything else is saved. */
export function ReportFileLink({ boardKey, fileId, name }: ReportFile & { boardKey: string }) {
  // Stands before the early return because hooks must run in the same order on every render, also
  // for files that never open.
  const [isOpen, setOpen] = useState(false);
  if (kindFromName(name) !== 'pdf') {
    return (
      <a href={addressOf(boardKey, fileId)} download={name} className={text.link} dir="auto">
        {name}
      </a>
    );
  }
  // ReportPdf is mounted only while open, so closing it also drops the viewer.
  return (
    <>
      <button type="button" className={text.link} dir="auto" onClick={() => setOpen(true)}>
        {name}
      </button>
      {isOpen && <ReportPdf boardKey={boardKey} file={{ fileId, name }} onClose={() => setOpen(false)} />}
    </>
  );
}

type PdfProps = { boardKey: string; file: ReportFile; onClose: () => void };

export function ReportPdf({ boardKey, file: { fileId, name }, onClose }: PdfProps) {
  // Ties the heading to the modal as its label, and stays unique when several are on the page.
  const id = useId();
  const address = addressOf(boardKey, fileId);
  return (
    <Modal open onDismiss={onClose} labelledBy={id} className={style.pdf}>
      <header>
        <IconButton label={translate('Close')} icon={<X />} onClick={onClose} />
        <h2 id={id} dir="auto">
          {name}
        </h2>
        <a
          href={address}
          download={name}
          className={iconButtonLook()}
          aria-label={translate('Download {name}', { name })}
          title={translate('Download {name}', { name })}
        >
          <Download />
        </a>
      </header>
      <PdfView url={address} name={name} />
    </Modal>
  );
}
