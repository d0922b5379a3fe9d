/*
 * Shows the last step for a PDF and hands the data for a new card to onPut. It keeps no state: the
 * fields come from the parent, and edits go back through onFields.
 */
import type { ReportData } from '#shared/records/boards.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { type CardFields, CardTitle } from './card-fields.tsx';
import { Foot } from './first-steps.tsx';
import style from './numbers.module.css';
import { newCard } from './report-cards.ts';

/**
 * While isBusy is set, Foot gets no onBack.
 */
type Props = {
  file: File;
  fields: CardFields;
  onFields: (fields: CardFields) => void;
  isBusy: boolean;
  onBack: () => void;
  onPut: (data: ReportData) => void;
};

/** A PDF lies on the board as it is. */
export function PdfStep({ file, fields, onFields, isBusy, onBack, onPut }: Props) {
  // "Costs.pdf" without a typed title gives "Costs", cut to 120 characters. This goes into the
  // card on pressing the button; the fields themselves keep their empty title.
  const title = fields.title || splitFileName(file.name).stem.slice(0, 120);
  return (
    <>
      <p>
        <span className={style.hint}>{translate('Step 2 of 2')}</span> <b dir="auto">{file.name}</b>
      </p>
      <p>
        {translate(
          'A PDF goes on the board as an attachment. To colour the numbers and update them, export Excel or CSV from your program.',
        )}
      </p>
      <CardTitle fields={fields} onFields={onFields} />
      <Foot onBack={isBusy ? undefined : onBack}>
        <Button busy={isBusy} onClick={() => onPut(newCard({ ...fields, title }))}>
          {translate('Put it on the board')}
        </Button>
      </Foot>
    </>
  );
}
