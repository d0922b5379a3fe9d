/*
 * Form for rewording a memory, with the cancel handler and buttons that other row forms can use as
 * well. The typed text lives in edit; saving is the caller's mutation, started by onSave, and the
 * caller ends the edit when it succeeds.
 */
import { sibboMemoryLimits } from '#shared/vocabulary/sibbo.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import type { useRowEdit } from './row-edit.ts';
import { memoryEmailCheck } from './words.ts';

type MemoryTextFormProps = {
  label: string;
  edit: ReturnType<typeof useRowEdit<{ text: string }>>;
  /**
   * Only what the form needs of a mutation, so different kinds of change fit.
   */
  saving: { isPending: boolean; error: unknown; reset: () => void };
  onSave: (text: string) => void;
};

/** Puts something that Sibbo remembers in other words. */
export function MemoryTextForm({ label, edit, saving, onSave }: MemoryTextFormProps) {
  const text = edit.fields?.text ?? '';
  const said = text.trim();
  const error = memoryEmailCheck(text);
  // Spaces alone count as empty. What is saved is the trimmed text, while the field keeps what was
  // typed.
  const isReady = said !== '' && !error && !saving.isPending;
  return (
    <form
      className={style.edit}
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady) onSave(said);
      }}
    >
      <TextArea
        rows={2}
        dir="auto"
        autoFocus={edit.focus === 'field'}
        label={label}
        maxLength={sibboMemoryLimits.memoryText}
        readOnly={saving.isPending}
        error={error}
        value={text}
        onChange={({ target }) => edit.change({ text: target.value })}
      />
      <ErrorNotice error={saving.error} />
      <EditButtons isBusy={saving.isPending} isReady={isReady} onCancel={cancelEdit(edit, saving)} />
    </form>
  );
}

/**
 * The mutation belongs to the row and outlives the form, so without the reset an old error would
 * still be there at the next edit.
 */
export const cancelEdit = (edit: { end: () => void }, saving: { reset: () => void }) => () => {
  edit.end();
  saving.reset();
};

type EditButtonsProps = { isBusy: boolean; isReady: boolean; onCancel: () => void };

/**
 * Save is a submit button, so these belong inside a form that saves in onSubmit.
 */
export const EditButtons = ({ isBusy, isReady, onCancel }: EditButtonsProps) => (
  <div className={style.buttons}>
    <Button type="submit" size="sm" busy={isBusy} disabled={!isReady}>
      {translate('Save')}
    </Button>
    <Button variant="secondary" size="sm" disabled={isBusy} onClick={onCancel}>
      {translate('Cancel')}
    </Button>
  </div>
);
