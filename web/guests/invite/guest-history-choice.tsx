/*
 * Offers the choice between reading a channel from now on and reading its earlier messages too,
 * with a hint below that spells out what the current choice means.
 */
import { useId } from 'react';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * The value is held by the caller; nothing is remembered here.
 */
type GuestHistoryChoiceProps = { value: MemberHistory; onChange: (value: MemberHistory) => void };

/** What somebody who is invited may read of what was said before. */
export function GuestHistoryChoice({ value, onChange }: GuestHistoryChoiceProps) {
  // The radio buttons belong together through their `name`. `useId` makes it unique, so two such
  // forms on one page do not untick each other's choice.
  return (
    <div>
      <RadioChoices
        legend={translate('Earlier messages')}
        name={useId()}
        value={value}
        onChange={onChange}
        options={[
          { value: 'from_now', label: translate('Only from now on') },
          { value: 'all', label: translate('Earlier messages too') },
        ]}
      />
      <p className={fields.hint}>
        {value === 'from_now'
          ? translate('They see only what is said after you send this invitation.')
          : translate('They can scroll back and read everything said in these channels before.')}
      </p>
    </div>
  );
}
