/*
 * Offers the priorities as a translated dropdown and hands the picked one to onChange. It keeps no
 * state, so what it shows is the value the parent passes back in.
 */
import { PRIORITIES, type Priority } from '#shared/vocabulary/tickets.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * The Record type makes the compiler ask for a label whenever a priority is added. These are only
 * keys; translation waits until the options are rendered.
 */
const URGENCIES: Record<Priority, Word> = {
  low: wordKey('Low'),
  normal: wordKey('Normal'),
  high: wordKey('High (important)'),
  urgent: wordKey('Urgent (P1)'),
};

type UrgencyChoiceProps = { value: Priority; onChange: (priority: Priority) => void };

export function UrgencyChoice({ value, onChange }: UrgencyChoiceProps) {
  return (
    <Select
      label={translate('Urgency')}
      value={value}
      onChange={({ target }) => onChange(target.value as Priority)}
    >
      {PRIORITIES.map((priority) => (
        <option key={priority} value={priority}>
          {translate(URGENCIES[priority])}
        </option>
      ))}
    </Select>
  );
}
