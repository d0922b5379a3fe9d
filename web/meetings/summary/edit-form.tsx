/*
 * Draws the form for editing a summary's overview, decisions, next steps and open questions. It
 * keeps no text itself: each change builds a whole new draft for onChange, and the caller passes
 * it back in as `draft`. Saving is possible only while the draft differs from `saved`. Next steps
 * have an editor of their own, since a step is an owner with a text, while the two plain lists
 * share one.
 */
import { Plus, X } from 'lucide-react';
import type { SummaryBody } from '#shared/records/meetings.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { SummaryListEditor } from './lists.tsx';
import style from './summary.module.css';
import { isSameBody } from './summary-texts.ts';

type EditFormProps = {
  draft: SummaryBody;
  /**
   * Only compared with the draft to tell whether there is something to save; it is never shown.
   */
  saved: SummaryBody;
  /** Somebody, perhaps the same person in another window, has changed the summary since. */
  isOutdated: boolean;
  isSaving: boolean;
  error: unknown;
  /**
   * Receives the whole draft, not just the part that changed.
   */
  onChange: (draft: SummaryBody) => void;
  /**
   * Takes no argument: the caller saves the draft it handed in.
   */
  onSave: () => void;
  onCancel: () => void;
};

export function EditForm(props: EditFormProps) {
  const { draft, saved, isOutdated, isSaving, error, onChange, onSave, onCancel } = props;
  // Lays one part over the current draft, so { decisions } replaces the decisions and leaves the
  // overview, steps and questions as they were.
  const change = (part: Partial<SummaryBody>) => onChange({ ...draft, ...part });
  return (
    <form
      className={style.form}
      onSubmit={(event) => {
        event.preventDefault();
        // Holds for a submit by the Enter key as well as by the button: no second save while one
        // is running, and none when nothing differs.
        if (!isSaving && !isSameBody(draft, saved)) onSave();
      }}
    >
      {isOutdated && (
        <Notice kind="warn">
          {translate(
            'This summary was changed elsewhere since you began. Saving puts your words in its place.',
          )}
        </Notice>
      )}
      <TextArea
        autoFocus
        label={translate('Overview')}
        rows={5}
        maxLength={limits.overview}
        value={draft.overview}
        onChange={({ target }) => change({ overview: target.value })}
      />
      <SummaryListEditor
        legend={translate('Decisions')}
        items={draft.decisions}
        onChange={(decisions) => change({ decisions })}
        nameOf={(n) => translate('Decision {n}', { n })}
        removeNameOf={(n) => translate('Remove decision {n}', { n })}
        add={translate('Add a decision')}
      />
      <StepsEditor steps={draft.nextSteps} onChange={(nextSteps) => change({ nextSteps })} />
      <SummaryListEditor
        legend={translate('Open questions')}
        items={draft.openQuestions}
        onChange={(openQuestions) => change({ openQuestions })}
        nameOf={(n) => translate('Question {n}', { n })}
        removeNameOf={(n) => translate('Remove question {n}', { n })}
        add={translate('Add a question')}
      />
      <ErrorNotice error={error} />
      <footer className={style.buttons}>
        <Button type="submit" busy={isSaving} disabled={isSameBody(draft, saved)}>
          {translate('Save')}
        </Button>
        <Button variant="ghost" disabled={isSaving} onClick={onCancel}>
          {translate('Cancel')}
        </Button>
      </footer>
    </form>
  );
}

type Steps = SummaryBody['nextSteps'];

/**
 * Steps are told apart by place alone, so removing one moves the later ones up; their fields still
 * show the right words because the values come from the props. An added step starts with a null
 * owner, and clearing the owner field leaves an empty string; both show "Anyone". The last step
 * takes the focus if its text is empty when it appears.
 */
function StepsEditor({ steps, onChange }: { steps: Steps; onChange: (steps: Steps) => void }) {
  // Changes one step by its place and passes on a new list. With three steps and place 1, the
  // middle one is copied with the new part, and the other two stay the same objects.
  const change = (place: number, part: Partial<Steps[number]>) =>
    onChange(steps.map((step, index) => (index === place ? { ...step, ...part } : step)));
  return (
    <fieldset className={style.editor}>
      <legend>{translate('Next steps')}</legend>
      <div>
        {steps.map(({ owner, text }, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- steps have nothing but their places
          <div key={place} className={style.editedStep}>
            <TextField
              label={translate('Who')}
              placeholder={translate('Anyone')}
              maxLength={limits.owner}
              value={owner ?? ''}
              onChange={({ target }) => change(place, { owner: target.value })}
            />
            <TextField
              label={translate('What')}
              maxLength={limits.item}
              value={text}
              autoFocus={text === '' && place === steps.length - 1}
              onChange={({ target }) => change(place, { text: target.value })}
            />
            <IconButton
              label={translate('Remove this next step')}
              icon={<X />}
              onClick={() => onChange(steps.toSpliced(place, 1))}
            />
          </div>
        ))}
      </div>
      <Button
        size="sm"
        variant="secondary"
        icon={<Plus />}
        disabled={steps.length >= limits.items}
        onClick={() => onChange([...steps, { owner: null, text: '' }])}
      >
        {translate('Add a next step')}
      </Button>
    </fieldset>
  );
}
