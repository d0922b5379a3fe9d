/*
 * Offers the common ticket actions as four buttons and three selects, and turns each choice into a
 * complete AskStep. Nothing is changed or sent here: the step goes to onPick, and the caller
 * decides what to do with it. askStep starts with every detail set to null, so a choice sets only
 * the fields its action needs. The selects hold no state of their own; they look up the chosen
 * value in the list they were drawn from before they hand over a step.
 */
import type { NamedPerson } from '#shared/records/people.ts';
import type { AskStep } from '#shared/records/qimo-asks.ts';
import type { Category } from '#shared/records/tickets.ts';
import type { AskAction } from '#shared/vocabulary/qimo-asks.ts';
import { PRIORITIES, PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';

/** `target`: the name in the step's words. */
export const askStep = (action: AskAction, change: Partial<AskStep> = {}): AskStep => ({
  action,
  assigneeId: null,
  categoryId: null,
  priority: null,
  until: null,
  words: null,
  target: null,
  ...change,
});

type AskQuickActionsProps = {
  /**
   * Blocks all buttons and selects at once. The category select is also blocked when there are no
   * categories to choose from.
   */
  disabled: boolean;
  people: readonly NamedPerson[];
  categories: readonly Category[];
  /**
   * Gets a full step, with null in the fields that the action doesn't use.
   */
  onPick: (step: AskStep) => void;
};

/**
 * Each select has a fixed empty value, so it goes back to its placeholder after a choice. It works
 * as a menu rather than a field, and the same entry can be chosen twice in a row.
 */
export function AskQuickActions({ disabled, people, categories, onPick }: AskQuickActionsProps) {
  return (
    <div role="group" aria-label={translate('Do something with these')} className={style.quick}>
      <div className={style.buttons}>
        <Button variant="secondary" size="sm" disabled={disabled} onClick={() => onPick(askStep('done'))}>
          {translate('Mark done')}
        </Button>
        <Button variant="secondary" size="sm" disabled={disabled} onClick={() => onPick(askStep('waiting'))}>
          {translate('Mark waiting')}
        </Button>
        <Button variant="secondary" size="sm" disabled={disabled} onClick={() => onPick(askStep('spam'))}>
          {translate('Spam')}
        </Button>
        <Button variant="danger" size="sm" disabled={disabled} onClick={() => onPick(askStep('delete'))}>
          {translate('Delete')}
        </Button>
      </div>
      <div className={style.selects}>
        <Select
          label={translate('Give to')}
          value=""
          disabled={disabled}
          onChange={({ target: { value } }) => {
            // The placeholder has an empty value; when it matches nobody, no step is made. The
            // step carries both the id, which says who gets the tickets, and the name, which the
            // phrases show.
            const person = people.find(({ membershipId }) => membershipId === value);
            if (person) onPick(askStep('assign', { assigneeId: value, target: person.name }));
          }}
        >
          <option value="">{translate('Choose someone…')}</option>
          {people.map(({ membershipId, name }) => (
            <option key={membershipId} value={membershipId}>
              {name}
            </option>
          ))}
        </Select>
        <Select
          label={translate('File under')}
          value=""
          disabled={disabled || categories.length === 0}
          onChange={({ target: { value } }) => {
            // As with people, the id goes into categoryId and the name into target, where fill
            // reads it for "Filed {them} under {category}".
            const category = categories.find(({ id }) => id === value);
            if (category) onPick(askStep('category', { categoryId: value, target: category.name }));
          }}
        >
          <option value="">{translate('Choose a category…')}</option>
          {categories.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
        <Select
          label={translate('Priority')}
          value=""
          disabled={disabled}
          onChange={({ target: { value } }) => {
            // Searching PRIORITIES turns the plain string of the select into a typed priority
            // without a cast, and the placeholder into undefined. The phrases take their label
            // from priority, not from target.
            const priority = PRIORITIES.find((one) => one === value);
            if (priority) onPick(askStep('priority', { priority, target: priority }));
          }}
        >
          <option value="">{translate('Choose a priority…')}</option>
          {PRIORITIES.map((priority) => (
            <option key={priority} value={priority}>
              {translate(PRIORITY_LABELS[priority])}
            </option>
          ))}
        </Select>
      </div>
    </div>
  );
}
