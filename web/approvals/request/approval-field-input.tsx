/*
 * Renders the input that suits one field's kind and reports each edit as a key and a text. All
 * kinds share one flat map of texts, held by the parent; an amount and a date range use two keys
 * of it. The keys and the words "yes" and "no" must match what readApprovalValue looks for when
 * the form is sent.
 */
import { useId } from 'react';
import type { ApprovalField } from '#shared/vocabulary/approvals.ts';
import { inEnglish } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { RadioChoices, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { DateRange } from './date-range.tsx';
import type { FormTexts } from './form-values.ts';
import style from './request.module.css';

type ApprovalFieldInputProps = {
  field: ApprovalField;
  texts: FormTexts;
  onChange: (key: string, text: string) => void;
};

const LONGEST_TEXT = 2000;

/** One field of a request, whose label stays as the type has it. */
export function ApprovalFieldInput({ field, texts, onChange }: ApprovalFieldInputProps) {
  const { key, label, kind, required, choices = [] } = field;
  // Radio buttons are grouped by name, so each field needs its own, or a pick in one would undo a
  // pick in another.
  const name = useId();
  const optional = !required;
  // Legends get the optional mark written into their text, while the single inputs receive it as a
  // prop.
  const heading = required ? label : label + inEnglish(' (optional)');
  // The empty string for a missing text keeps the input controlled from its first render. Cases
  // below that set dir after the spread override "auto".
  const common = {
    label,
    optional,
    dir: 'auto',
    value: texts[key] ?? '',
    onChange: ({ target }: { target: { value: string } }) => onChange(key, target.value),
  } as const;
  const choose = (options: readonly { value: string; label: string }[]) => (
    <RadioChoices
      legend={heading}
      name={name}
      value={texts[key] ?? ''}
      onChange={(value) => onChange(key, value)}
      // What was picked by mistake can be taken back.
      options={required ? options : [{ value: '', label: translate('Not given') }, ...options]}
    />
  );
  switch (kind) {
    case 'long_text':
      return <TextArea {...common} rows={3} maxLength={LONGEST_TEXT} />;
    // The number is a text input, since a numeric one would not take forms such as "1.234,50". The
    // currency is put in capitals as it is typed, so "cad" is stored as "CAD".
    case 'amount':
      return (
        <div className={style.amount}>
          <TextField {...common} dir="ltr" inputMode="decimal" placeholder="0.00" />
          <TextField
            dir="ltr"
            label={translate('Currency')}
            maxLength={3}
            autoCapitalize="characters"
            value={texts[`${key}.cur`] ?? ''}
            onChange={({ target }) => onChange(`${key}.cur`, target.value.toUpperCase())}
          />
        </div>
      );
    // Without step="any" the browser would count 2.5 as invalid, and the dialog's validity check
    // would hold the request back.
    case 'number':
      return <TextField {...common} dir="ltr" type="number" step="any" />;
    case 'date':
      return <TextField {...common} dir="ltr" type="date" />;
    // DateRange names the end as "from" or "to", which completes the key under which that day is
    // stored.
    case 'date_range':
      return (
        <fieldset className={panel.two}>
          <legend className={style.legend}>{heading}</legend>
          <DateRange
            from={texts[`${key}.from`] ?? ''}
            to={texts[`${key}.to`] ?? ''}
            onChange={(end, day) => onChange(`${key}.${end}`, day)}
          />
        </fieldset>
      );
    case 'yes_no':
      return choose([
        { value: 'yes', label: translate('Yes') },
        { value: 'no', label: translate('No') },
      ]);
    case 'choice':
      return choose(choices.map((choice) => ({ value: choice, label: choice })));
    case 'text':
      return <TextField {...common} maxLength={LONGEST_TEXT} />;
  }
}
