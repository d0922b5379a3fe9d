/*
 * Two controlled date inputs for the first and last day of a range, which report each edit
 * together with the end it belongs to.
 */
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';

type DateRangeProps = {
  from: string;
  to: string;
  onChange: (end: 'from' | 'to', day: string) => void;
  autoFocus?: boolean;
};

/**
 * The first day is the min of the last one, so the browser treats an earlier last day as invalid.
 * An empty first day sets no bound.
 */
export const DateRange = ({ from, to, onChange, autoFocus = false }: DateRangeProps) => (
  <>
    <TextField
      autoFocus={autoFocus}
      type="date"
      label={translate('First day')}
      value={from}
      onChange={({ target }) => onChange('from', target.value)}
    />
    <TextField
      type="date"
      label={translate('Last day')}
      min={from || undefined}
      value={to}
      onChange={({ target }) => onChange('to', target.value)}
    />
  </>
);
