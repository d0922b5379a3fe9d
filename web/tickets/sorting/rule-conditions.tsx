/*
 * Edits the list of checks that make up one part of a sorting rule. It keeps no state: each edit
 * builds a new list and passes it to onChange, and the parent hands it back as a prop. A check has
 * a field, an operator and a value, and the field decides which operators are offered and whether
 * the value is a mailbox or text. Changing the field therefore resets the other two.
 */
import { Plus, X } from 'lucide-react';
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';
import {
  RULE_FIELD_LABELS,
  RULE_FIELDS,
  RULE_LIMITS,
  type RuleConditionOp,
  type RuleField,
} from '#shared/vocabulary/sorting-rules.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './rule-conditions.module.css';

/**
 * Shared by the three text fields. The order matters, as the first entry is the one preset when
 * such a field is picked.
 */
const OF_TEXTS = [
  { op: 'has_any_word', label: wordKey('mentions any of these words') },
  { op: 'contains', label: wordKey('contains') },
] as const;

/** The checks that are offered for each field, the usual one first. */
const ruleOperatorChoices: Record<RuleField, readonly { op: RuleConditionOp; label: Word }[]> = {
  from: [
    { op: 'ends_with', label: wordKey('is from the domain') },
    { op: 'is', label: wordKey('is exactly') },
    { op: 'contains', label: wordKey('contains') },
  ],
  subject: OF_TEXTS,
  body: OF_TEXTS,
  subject_or_body: OF_TEXTS,
  mailbox: [{ op: 'is', label: wordKey('is') }],
};

type RuleConditionsProps = {
  legend: string;
  conditions: readonly RuleCondition[];
  /**
   * Gets the whole new list, not the one check that changed.
   */
  onChange: (conditions: RuleCondition[]) => void;
};

export function RuleConditions({ legend, conditions, onChange }: RuleConditionsProps) {
  const mailboxes = useMailboxes().data ?? [];
  // with makes a copy, so the parent's list is left untouched. Removing and adding a check further
  // down copy in the same way.
  const replace = (place: number, condition: RuleCondition) => onChange(conditions.with(place, condition));
  return (
    <fieldset className={style.conditions}>
      <legend>{legend}</legend>
      {conditions.map((condition, place) => {
        const { field, op, value } = condition;
        // Depends on the field alone, so an operator such as "ends_with" is not offered for a
        // subject.
        const choices = ruleOperatorChoices[field];
        // A row can be removed only while there are two or more, so the list is not emptied here,
        // and the button for another disappears at RULE_LIMITS.conditions. A mailbox id that is
        // not among the loaded ones gets an option of its own; without it the select would show
        // some other mailbox than the rule holds.
        return (
          // oxlint-disable-next-line react/no-array-index-key -- they have nothing but their places
          <div key={place} className={style.condition}>
            <Select
              label={translate('Field')}
              value={field}
              onChange={({ target }) => {
                const next = target.value as RuleField;
                // The old operator and value may mean nothing for the new field, so both are
                // replaced. { from, ends_with, "example.com" } switched to subject becomes {
                // subject, has_any_word, "" }. A mailbox starts with the first one's id, because
                // its select shows a mailbox from the start and the value has to match. Each list
                // of operators has a first entry, so the fallback is not reached.
                replace(place, {
                  field: next,
                  op: ruleOperatorChoices[next][0]?.op ?? 'contains',
                  value: next === 'mailbox' ? (mailboxes[0]?.id ?? '') : '',
                });
              }}
            >
              {RULE_FIELDS.map((name) => (
                <option key={name} value={name}>
                  {translate(RULE_FIELD_LABELS[name])}
                </option>
              ))}
            </Select>
            <Select
              label={translate('Check')}
              value={op}
              onChange={({ target }) => replace(place, { ...condition, op: target.value as RuleConditionOp })}
            >
              {choices.map((choice) => (
                <option key={choice.op} value={choice.op}>
                  {translate(choice.label)}
                </option>
              ))}
            </Select>
            {field === 'mailbox' ? (
              <Select
                label={translate('Mailbox')}
                value={value}
                onChange={({ target }) => replace(place, { ...condition, value: target.value })}
              >
                {!mailboxes.some(({ id }) => id === value) && (
                  <option value={value}>{translate('a removed mailbox')}</option>
                )}
                {mailboxes.map(({ id, name }) => (
                  <option key={id} value={id}>
                    {name}
                  </option>
                ))}
              </Select>
            ) : (
              <TextField
                dir="auto"
                {...valueTexts(op)}
                maxLength={RULE_LIMITS.value}
                value={value}
                onChange={({ target }) => replace(place, { ...condition, value: target.value })}
              />
            )}
            {conditions.length > 1 && (
              <IconButton
                label={translate('Remove this check')}
                icon={<X />}
                onClick={() => onChange(conditions.toSpliced(place, 1))}
              />
            )}
          </div>
        );
      })}
      {conditions.length < RULE_LIMITS.conditions && (
        <Button
          size="sm"
          variant="ghost"
          icon={<Plus />}
          className={style.more}
          onClick={() => onChange([...conditions, { field: 'from', op: 'ends_with', value: '' }])}
        >
          {translate('And also…')}
        </Button>
      )}
    </fieldset>
  );
}

/**
 * Texts for the free-text value. They follow the operator and not the field: "contains" asks for
 * "Text" on a sender and on a subject alike.
 */
function valueTexts(op: RuleConditionOp): { label: string; placeholder?: string } {
  if (op === 'has_any_word') {
    // The label is where the person learns that commas separate the words; the value itself is
    // kept as one text.
    return {
      label: translate('Words, separated by commas'),
      placeholder: translate('tax return, invoice, refund'),
    };
  }
  // The example goes through inEnglish instead of translate, as a domain reads the same in any
  // language.
  if (op === 'ends_with') return { label: translate('Domain'), placeholder: inEnglish('example.com') };
  return { label: translate('Text') };
}
