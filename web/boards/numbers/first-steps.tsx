/*
 * Has the first screens of the numbers dialog and the row of buttons that its steps share.
 * PickStep offers a new card the choice between a file and typing; UpdateStep asks for the next
 * file of an existing card. Both open the file window through `useFileChooser` and hand the file
 * to the caller, which reads it and decides what comes next.
 */
import { FileUp, Keyboard } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { maxReportRows } from '#shared/vocabulary/boards.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button, PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AsOf, type CardFields } from './card-fields.tsx';
import style from './numbers.module.css';
import type { ReportCard } from './report-cards.ts';

/**
 * This filters what the file window offers. A file that is dropped does not pass through it, so
 * `onFile` has to cope with other kinds too.
 */
const REPORT_FILE_ACCEPT = '.xlsx,.csv,.tsv,.txt,.pdf';

/** The buttons of a step. `main` stands first. */
export function Foot({ children, onBack }: { children?: ReactNode; onBack?: (() => void) | undefined }) {
  return (
    <footer className={style.foot}>
      {children}
      {onBack && (
        <Button variant="secondary" onClick={onBack}>
          {translate('Back')}
        </Button>
      )}
    </footer>
  );
}

/** Opens the system's window for files. The same one can be chosen again. */
function useFileChooser(onFile: (file: File) => void) {
  // The caller has to render `input`; until it is in the page the ref is null and `choose` does
  // nothing.
  const ref = useRef<HTMLInputElement>(null);
  const input = (
    <input
      ref={ref}
      type="file"
      hidden
      accept={REPORT_FILE_ACCEPT}
      onChange={({ target }) => {
        // The file is taken out before the field is emptied, as emptying it also empties its list.
        // Without the emptying, choosing the same file twice would bring no second change event.
        const [file] = target.files ?? [];
        target.value = '';
        if (file) onFile(file);
      }}
    />
  );
  return { input, choose: () => ref.current?.click() };
}

/**
 * Stands in for the other steps when the card exists but its numbers are kept from this person, so
 * closing is the one thing it offers.
 */
export function HostsOnlyStep({ onClose }: { onClose: () => void }) {
  return (
    <>
      <p>{translate('Only the hosts can change this card.')}</p>
      <Foot>
        <Button variant="secondary" onClick={onClose}>
          {translate('Close')}
        </Button>
      </Foot>
    </>
  );
}

type PickProps = { isBusy: boolean; onFile: (file: File) => void; onType: () => void };

/**
 * A click on the tile, the button in the foot and a drop all end in `onFile`; the typing tile goes
 * to `onType` and works while a file is being read.
 */
export function PickStep({ isBusy, onFile, onType }: PickProps) {
  const { input, choose } = useFileChooser(onFile);
  const [isOver, setOver] = useState(false);
  // Makes a handler for one state of the highlight. Preventing the default while a file is dragged
  // over is what lets the browser drop it here at all.
  const drag = (over: boolean) => (event: DragEvent) => {
    event.preventDefault();
    setOver(over);
  };
  // The default is prevented even while busy, or the browser would open the file in place of the
  // page. The highlight is cleared here because a drop is not followed by a dragleave. Of several
  // files the first is used.
  const drop = (event: DragEvent) => {
    event.preventDefault();
    setOver(false);
    const [file] = event.dataTransfer.files;
    if (file && !isBusy) onFile(file);
  };
  return (
    <>
      <p>{translate('Pick where they come from. You can change it later.')}</p>
      <div className={style.tiles}>
        <PlainButton
          disabled={isBusy}
          className={classes(style.tile, isOver && style.over)}
          onClick={choose}
          onDragEnter={drag(true)}
          onDragOver={drag(true)}
          onDragLeave={drag(false)}
          onDrop={drop}
        >
          <FileUp />
          <b>{translate('Upload a report')}</b>
          <span>
            {translate(
              'Export it from any accounting, sales or CRM program as Excel or CSV and drop it here. We line it up and colour it for you.',
            )}
          </span>
          <small>
            {translate(
              'For example: income statements, budgets, sales reports, forecasts, cash flow and targets.',
            )}
          </small>
          <span className={style.tag}>{translate('Works with any program')}</span>
        </PlainButton>
        <button type="button" className={style.tile} onClick={onType}>
          <Keyboard />
          <b>{translate('Type the numbers')}</b>
          <span>
            {translate(
              'Add the lines yourself, up to {n}. Good for a few figures you want everyone to look at.',
              { n: maxReportRows },
            )}
          </span>
        </button>
      </div>
      <p className={style.hint}>
        {translate(
          'A PDF can be attached as it is. To colour the numbers and update them, export Excel or CSV from your program.',
        )}
      </p>
      {input}
      <Foot>
        <Button busy={isBusy} onClick={choose}>
          {translate('Choose a file')}
        </Button>
      </Foot>
    </>
  );
}

/**
 * The dialog shows this step for cards whose numbers were not typed.
 */
type UpdateProps = {
  card: ReportCard | null;
  fields: CardFields;
  onFields: (fields: CardFields) => void;
  isBusy: boolean;
  onFile: (file: File) => void;
  onAbout: () => void;
  onKeep: () => void;
};

/** Next month's file of a card that was made from one. */
export function UpdateStep({ card, fields, onFields, isBusy, onFile, onAbout, onKeep }: UpdateProps) {
  // The day is asked above the file button because a file that fits the saved layout goes to the
  // card without a further step, and the day is handed to that reading. Without a saved layout the
  // button says that a check follows.
  const { input, choose } = useFileChooser(onFile);
  return (
    <>
      <p>
        {translate(
          'Choose the new file from the same program. If it lines up like the last one, the card updates and the old numbers are kept under About.',
        )}
      </p>
      <AsOf fields={fields} onFields={onFields} />
      {input}
      <Foot>
        <Button busy={isBusy} onClick={choose} data-first>
          {card?.data.layout ? translate('Choose a file') : translate('Choose a file and check it')}
        </Button>
        <Button variant="secondary" onClick={onAbout}>
          {translate('About this card')}
        </Button>
        <Button variant="secondary" onClick={onKeep}>
          {translate('Keep a copy')}
        </Button>
      </Foot>
    </>
  );
}
