/*
 * Edits the ordered list of fields of an approval type. No copy of the list is held here: each
 * change builds a new array for `onChange`, and the result comes back through the props. Moving,
 * removing and adding also put the keyboard focus into the row that should have it next, found by
 * its place in the list element. The editor of a single row reports just the parts that changed,
 * and they are merged into the field here.
 */
import { ArrowDown, ArrowUp, Plus, X } from 'lucide-react';
import { useRef } from 'react';
import { APPROVAL_FIELD_KINDS, type ApprovalFieldKind } from '#shared/vocabulary/approvals.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { approvalFieldKinds } from '../words.ts';
import { type EditedField, MOST_FIELDS, newApprovalField } from './type-form.ts';
import style from './types.module.css';

type FieldsEditorProps = {
  fields: readonly EditedField[];
  onChange: (fields: readonly EditedField[]) => void;
};

/** What the person asking fills in. */
export function FieldsEditor({ fields, onChange }: FieldsEditorProps) {
  // Rows are looked up as children of this element by number, so the list may hold nothing but one
  // item per field, in the order of `fields`.
  const list = useRef<HTMLOListElement>(null);
  /** Once the fields are as they will be. */
  const focusField = (place: number) =>
    requestAnimationFrame(() => list.current?.children[place]?.querySelector<HTMLElement>('input')?.focus());
  // Each `with` returns a copy, so the array from the props stays as it was. Moving B up in [A, B]
  // calls this with places 1 and 0: the first step gives [A, A], the second [B, A].
  const swap = (place: number, other: number) => {
    const [one, two] = [fields[place], fields[other]];
    // A place past the end gives undefined here, whereas `with` would throw a RangeError for it.
    if (!one || !two) return;
    onChange(fields.with(place, two).with(other, one));
    // The focus goes along with the field that was moved, not to the one that took its place.
    focusField(other);
  };
  return (
    <fieldset className={panel.column}>
      <legend className={style.legend}>{translate('Fields')}</legend>
      <p className={classes(text.small, text.muted)}>
        {translate(
          'What the person asking fills in. Up to {max}. Choose “Dates from and to” at most once: approvers can then suggest other dates.',
          { max: MOST_FIELDS },
        )}
      </p>
      <ol ref={list} className={style.fields}>
        {fields.map((field, place) => (
          <li key={field.localId}>
            <FieldEditor
              field={field}
              n={place + 1}
              onChange={(next) => onChange(fields.with(place, { ...field, ...next }))}
            />
            <span className={style.tools}>
              {place > 0 && (
                <IconButton
                  size="sm"
                  icon={<ArrowUp />}
                  label={translate('Move up')}
                  onClick={() => swap(place, place - 1)}
                />
              )}
              {place < fields.length - 1 && (
                <IconButton
                  size="sm"
                  icon={<ArrowDown />}
                  label={translate('Move down')}
                  onClick={() => swap(place, place + 1)}
                />
              )}
              {fields.length > 1 && (
                <IconButton
                  size="sm"
                  icon={<X />}
                  label={translate('Remove this field')}
                  onClick={() => {
                    onChange(fields.toSpliced(place, 1));
                    // `fields` is still the old list here, so the last place after the removal is
                    // its length minus 2. Of three fields, removing the one at place 2 focuses
                    // place 1, and removing the one at place 0 focuses the field that moves up to
                    // place 0.
                    focusField(Math.min(place, fields.length - 2));
                  }}
                />
              )}
            </span>
          </li>
        ))}
      </ol>
      <Button
        variant="secondary"
        size="sm"
        icon={<Plus />}
        disabled={fields.length >= MOST_FIELDS}
        onClick={() => {
          onChange([...fields, newApprovalField()]);
          // The old length is the place of the field just added: with three fields before, the new
          // one is at place 3.
          focusField(fields.length);
        }}
      >
        {translate('Add a field')}
      </Button>
      {fields.some(({ kind }) => kind === 'date_range') && (
        <p className={classes(text.small, text.muted)}>
          {translate('Approvers can suggest other dates for this type.')}
        </p>
      )}
    </fieldset>
  );
}

/**
 * `n` is the number shown to the person and counts from one. `onChange` takes only the changed
 * parts, which the caller spreads over the whole field.
 */
type FieldEditorProps = { field: EditedField; n: number; onChange: (change: Partial<EditedField>) => void };

/**
 * Changing the kind leaves the text of the choices in the field, so it is there again when the
 * person comes back to that kind. readField leaves it out of what is sent for other kinds.
 */
function FieldEditor({ field: { label, kind, required, choices }, n, onChange }: FieldEditorProps) {
  return (
    <>
      <TextField
        dir="auto"
        label={translate('Field {n} name', { n })}
        maxLength={60}
        value={label}
        onChange={({ target }) => onChange({ label: target.value })}
      />
      <Select
        label={translate('Kind')}
        value={kind}
        onChange={({ target }) => onChange({ kind: target.value as ApprovalFieldKind })}
      >
        {APPROVAL_FIELD_KINDS.map((one) => (
          <option key={one} value={one}>
            {translate(approvalFieldKinds[one])}
          </option>
        ))}
      </Select>
      {kind === 'choice' && (
        <TextArea
          label={translate('Choices')}
          hint={translate('One choice per line. At least two.')}
          rows={3}
          value={choices}
          onChange={({ target }) => onChange({ choices: target.value })}
        />
      )}
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={required}
          onChange={({ target }) => onChange({ required: target.checked })}
        />
        <span>{translate('Required')}</span>
      </label>
    </>
  );
}
