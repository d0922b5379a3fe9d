/*
 * Draws the inputs for what a card says beside its numbers. None of them holds state: each change
 * calls `onFields` with a full copy of `fields` in which one value is replaced, and the caller
 * must pass that copy back in for the input to show it.
 */
import { type ReportVisibility, reportVisibilities } from '#shared/vocabulary/boards.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './numbers.module.css';

/** What every card says beside its numbers. */
export type CardFields = { title: string; asOf: string; visibility: ReportVisibility };

type Props = { fields: CardFields; onFields: (fields: CardFields) => void };

/**
 * As a Record over ReportVisibility, this does not compile until each visibility has a label. The
 * labels are translated when the options are drawn.
 */
const VISIBILITY_LABELS: Record<ReportVisibility, Word> = {
  hosts: wordKey('Hosts only'),
  members: wordKey('Members only'),
  everyone: wordKey('Everyone, including visitors'),
};

function ReportVisibilitySelect({
  value,
  onChange,
}: {
  value: ReportVisibility;
  /**
   * A select reports a plain string; the cast below holds because the options are made from
   * `reportVisibilities` alone.
   */
  onChange: (value: ReportVisibility) => void;
}) {
  return (
    <Select
      label={translate('Who can see the numbers')}
      value={value}
      onChange={({ target }) => onChange(target.value as ReportVisibility)}
    >
      {reportVisibilities.map((one) => (
        <option key={one} value={one}>
          {translate(VISIBILITY_LABELS[one])}
        </option>
      ))}
    </Select>
  );
}

export const CardTitle = ({ fields, onFields }: Props) => (
  <TextField
    label={translate('Card title')}
    placeholder={translate('Numbers')}
    maxLength={120}
    value={fields.title}
    onChange={({ target }) => onFields({ ...fields, title: target.value })}
  />
);

/**
 * The latest day keeps the year at four digits, as some browsers let people type longer years into
 * a date field.
 */
export const AsOf = ({ fields, onFields }: Props) => (
  <TextField
    type="date"
    required
    max="9999-12-31"
    label={translate('Numbers as of')}
    value={fields.asOf}
    // An emptied field keeps the day that stood there: a card always has one.
    onChange={({ target }) => target.value && onFields({ ...fields, asOf: target.value })}
  />
);

export const CardFieldset = ({ fields, onFields }: Props) => (
  <div className={style.fields}>
    <CardTitle fields={fields} onFields={onFields} />
    <AsOf fields={fields} onFields={onFields} />
    <ReportVisibilitySelect
      value={fields.visibility}
      onChange={(visibility) => onFields({ ...fields, visibility })}
    />
  </div>
);
