/*
 * Shows the sheet in which an approval type is added or changed, and saves it. The starting values
 * come from the stored type or from blank defaults, while the person's edits are kept apart in a
 * partial object that the unsent-form hook holds under a key per type; each render lays the edits
 * over the start. Saving reads and checks the merged form, then either adds a whole type or sends
 * just the edited parts. Closing and a successful save share one way out, which clears the kept
 * edits before it closes the sheet.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import type { ApprovalType } from '#shared/records/approvals.ts';
import { APPROVAL_RULES } from '#shared/vocabulary/approvals.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { RadioChoices, TextField } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { addType, changeType } from '../queries.ts';
import { MOST_APPROVERS } from '../request/approver-choice.tsx';
import { approvalRuleTexts } from '../words.ts';
import { FieldsEditor } from './fields-editor.tsx';
import { approvalTypeForm, type EditedType, readType } from './type-form.ts';

/**
 * The check for lost edits below compares by identity, so this has to be one object outside the
 * component. A literal `{}` in the hook call would be new on each render and never equal.
 */
const UNCHANGED: Partial<EditedType> = {};

type ApprovalTypeEditorProps = { existing?: ApprovalType | undefined; onClose: () => void };

export function ApprovalTypeEditor({ existing, onClose }: ApprovalTypeEditorProps) {
  // Built once per mount. approvalTypeForm gives each field a new localId, so running it on every
  // render would change the keys of the field rows and remount their inputs while somebody types.
  const [start] = useState(() => approvalTypeForm(existing));
  const unsent = useUnsentForm(`approval-type.${existing?.id ?? 'new'}`, UNCHANGED);
  const { form: edits, change, clear, wasWritten, sendOnce } = unsent;
  // Edits win part by part, and a part is replaced whole: once one field is renamed,
  // `edits.fields` stands for the entire list of fields.
  const type = { ...start, ...edits };
  const leave = () => {
    clear();
    onClose();
  };
  const { name, fields, attachments, approverIds, rule } = type;
  const people = usePeople().data?.filter(({ guest }) => !guest);
  const formId = useId();
  const toast = useToast();
  const saving = useMutation({
    mutationFn: async () => {
      // Throws a UserError for an incomplete form, which fails the mutation before anything is
      // sent.
      const written = readType(type);
      if (!existing?.id) return sendOnce(written, addType);
      // What a colleague changes meanwhile stays, unless one changes that, too.
      const changed = Object.entries(written).filter(([part]) => part in edits);
      // With only the name edited, `edits` is `{ name }`, so the name alone is sent although
      // readType returned five parts.
      return changeType(existing.id, Object.fromEntries(changed));
    },
    onSuccess: () => {
      toast(translate('Type saved'));
      leave();
    },
  });
  return (
    <FormSheet
      wide
      title={existing ? translate('Edit {name}', { name: existing.name }) : translate('Add a type')}
      verb={translate('Save')}
      sending={saving}
      lost={edits !== UNCHANGED && translate('What you changed of this type is not saved yet.')}
      isKept
      onClose={leave}
    >
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <TextField
        autoFocus
        dir="auto"
        label={translate('Name of the type')}
        hint={translate('What people see when they ask, such as Uniform order or Room booking.')}
        maxLength={60}
        value={name}
        onChange={({ target }) => change({ name: target.value })}
      />
      <FieldsEditor fields={fields} onChange={(next) => change({ fields: next })} />
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={attachments}
          onChange={({ target }) => change({ attachments: target.checked })}
        />
        <span>{translate('Allow files to be attached, such as a receipt or a quote')}</span>
      </label>
      <PeopleTicks
        legend={translate('Default approvers')}
        hint={
          <p className={classes(text.small, text.muted)}>
            {translate(
              'Asked every time someone uses this type. They can still change who is asked on each request.',
            )}
            {people?.length === 0 && ` ${translate('Nobody is on the team yet.')}`}
          </p>
        }
        people={people ?? []}
        ticked={approverIds}
        most={MOST_APPROVERS}
        onChange={(ids) => change({ approverIds: ids })}
      />
      <RadioChoices
        legend={translate('When there are several approvers')}
        name={`${formId}-rule`}
        value={rule}
        onChange={(next) => change({ rule: next })}
        options={APPROVAL_RULES.map((value) => ({
          value,
          label: (
            <>
              {translate(approvalRuleTexts[value].title)}
              <small>{translate(approvalRuleTexts[value].text)}</small>
            </>
          ),
        }))}
      />
    </FormSheet>
  );
}
