/*
 * Shows one sorting rule as a form in a sheet and saves it. The form is the stored rule, or a
 * blank one, with the unsent edits laid over it, and each field passes on just the key it changes.
 * The action fields report single actions, which the editor merges into the current ones first. On
 * saving, the merged form is trimmed and its actions are filled out, then it goes out either as a
 * change to the existing rule or as a new one. Leaving, after a save or by closing the sheet,
 * clears the unsent edits before the sheet goes.
 */
import { useMutation } from '@tanstack/react-query';
import type { SortingRule } from '#shared/records/tickets.ts';
import type { NewSortingRule, RuleActions, RuleCondition } from '#shared/rules/sorting-rules.ts';
import {
  RULE_LIMITS,
  RULE_RUNS_ON,
  RULE_RUNS_ON_LABELS,
  type RuleRunsOn,
  type RuleStatus,
} from '#shared/vocabulary/sorting-rules.ts';
import { PRIORITIES, PRIORITY_LABELS, type Priority } from '#shared/vocabulary/tickets.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { useCategories, usePeople, useQimoStatus } from '#web/foundation/queries.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { addRule, changeRule } from './queries.ts';
import { RuleConditions } from './rule-conditions.tsx';

/**
 * The blank condition gives the form a first row to fill in; with its empty value, and with no
 * name or action, the form does not count as whole yet. This one object is the start of each new
 * rule, so it must be copied and not changed in place.
 */
const NEW_RULE: NewSortingRule = {
  name: '',
  conditions: [{ field: 'subject_or_body', op: 'has_any_word', value: '' }],
  actions: {},
  keepChecking: false,
  runsOn: 'new_ticket',
};

/**
 * Laid under the chosen actions on sending, so that an action nobody picked goes out as an
 * explicit null or false: `{ priority: 'high' }` is sent with the other four keys as well.
 * RuleActions also accepts `{}`, so the type check will not ask for a newly added action here; it
 * has to be added by hand.
 */
const WHOLE_ACTIONS = {
  categoryId: null,
  assigneeMembershipId: null,
  priority: null,
  status: null,
  askKettoAi: false,
} satisfies RuleActions;

/**
 * The unsent form starts with no keys at all, so the stored rule shows through wherever nothing
 * was edited. Being a module constant, it is the same object on every render.
 */
const UNCHANGED: Partial<NewSortingRule> = {};

/** `rule` is null for a new one. */
export function SortingRuleEditor({ rule, onClose }: { rule: SortingRule | null; onClose: () => void }) {
  const toast = useToast();
  // The key holds the rule's id, which keeps edits to one rule apart from those to another. A rule
  // that is not saved yet has no id, so they all use `sorting-rule.new`.
  const unsent = useUnsentForm(`sorting-rule.${rule?.id ?? 'new'}`, UNCHANGED);
  const { form: edits, change, clear, wasWritten, sendOnce } = unsent;
  // Edits win key by key: a rule named “Tax” with the edits `{ name: 'VAT' }` shows “VAT” and
  // keeps its own conditions. A key without an edit follows the `rule` prop, even if that changes
  // while the sheet is open. The merge is shallow, so an edit to conditions or actions replaces
  // them whole.
  const form = { ...startOf(rule), ...edits };
  const { name, conditions, actions, keepChecking, runsOn } = form;
  const leave = () => {
    clear();
    onClose();
  };
  // Since an edit replaces the actions as a whole, the current ones are spread in first. With `{
  // categoryId: 'c' }` set, picking a priority stores both; passing the priority alone would drop
  // the category.
  const act = (changed: RuleActions) => change({ actions: { ...actions, ...changed } });
  const saving = useMutation({
    // An existing rule is sent with all five form fields, edited or not; the unedited ones carry
    // what the `rule` prop held at the last render. A new rule goes through `sendOnce`, which is
    // handed `addRule` instead of its being called here.
    mutationFn: () => (rule ? changeRule(rule.id, asSent(form)) : sendOnce(asSent(form), addRule)),
    onSuccess: () => {
      toast(rule ? translate('Rule saved') : translate('Rule added'));
      leave();
    },
  });
  // Trims as `asSent` does, so a name or value of mere spaces cannot pass here and then go out
  // empty. At least one action must be set: null and false do not count, so `{ priority: null,
  // askKettoAi: false }` is not enough.
  const isWhole =
    name.trim() !== '' &&
    conditions.every(({ value }) => value.trim() !== '') &&
    Object.values(actions).some(Boolean);
  // `lost` compares the form with its start as JSON text, so a letter typed into the name and
  // deleted again does not count as a change. This relies on both having their keys in the same
  // order, which the spread over `startOf(rule)` provides.
  return (
    <FormSheet
      wide
      title={rule ? translate('Edit “{name}”', { name: rule.name }) : translate('New rule')}
      verb={rule ? translate('Save rule') : translate('Add rule')}
      isWhole={isWhole}
      sending={saving}
      lost={
        JSON.stringify(form) !== JSON.stringify(startOf(rule)) &&
        translate('What you changed in this rule is lost.')
      }
      isKept
      onClose={leave}
    >
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <TextField
        autoFocus
        dir="auto"
        label={translate('Rule name')}
        placeholder={translate('e.g. Tax questions')}
        maxLength={RULE_LIMITS.name}
        value={name}
        onChange={({ target }) => change({ name: target.value })}
      />
      <Select
        label={translate('Look at')}
        hint={
          runsOn === 'every_customer_email' &&
          translate(
            'On a reply, the rule only fills in what the ticket does not have yet; what someone set stays.',
          )
        }
        value={runsOn}
        onChange={({ target }) => change({ runsOn: target.value as RuleRunsOn })}
      >
        {RULE_RUNS_ON.map((value) => (
          <option key={value} value={value}>
            {translate(RULE_RUNS_ON_LABELS[value])}
          </option>
        ))}
      </Select>
      <RuleConditions
        legend={
          runsOn === 'every_customer_email'
            ? translate('When the email’s…')
            : translate('When a new ticket’s…')
        }
        conditions={conditions}
        onChange={(changed) => change({ conditions: changed })}
      />
      <RuleActionFields actions={actions} onChange={act} />
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={keepChecking}
          onChange={({ target }) => change({ keepChecking: target.checked })}
        />
        <span>{translate('Keep checking the rules below after this one matches')}</span>
      </label>
    </FormSheet>
  );
}

/**
 * Picks the fields that the form edits. Others such as the id, position and match count stay out
 * of the form, the comparison for `lost` and what is sent.
 */
function startOf(rule: SortingRule | null): NewSortingRule {
  if (!rule) return NEW_RULE;
  const { name, conditions, actions, keepChecking, runsOn } = rule;
  return { name, conditions, actions, keepChecking, runsOn };
}

/**
 * `rest` carries keepChecking and runsOn through untouched. The order of the spreads matters in
 * two places: the trimmed value must follow `...condition`, and the chosen actions must follow the
 * empty ones, or the old text and the nulls would win.
 */
const asSent = ({ name, conditions, actions, ...rest }: NewSortingRule): NewSortingRule => ({
  ...rest,
  name: name.trim(),
  conditions: conditions.map((condition): RuleCondition => ({ ...condition, value: condition.value.trim() })),
  actions: { ...WHOLE_ACTIONS, ...actions },
});

/**
 * `onChange` receives just the action that changed; the caller has to merge it with the rest.
 */
type ActionFieldsProps = { actions: RuleActions; onChange: (changed: RuleActions) => void };

/**
 * The selects cannot hold null, so an empty option value stands for “no action” and is turned back
 * into null on change. A stored category or person that is no longer on offer gets an extra
 * option, since the select would otherwise have none that matches its value.
 */
function RuleActionFields({ actions, onChange }: ActionFieldsProps) {
  // The default keeps the checkbox controlled when the rule says nothing about this action.
  const { categoryId, assigneeMembershipId: personId, priority, status, askKettoAi = false } = actions;
  const categories = useCategories().data ?? [];
  const people = usePeople().data ?? [];
  // People who do not work with tickets cannot be picked anew. If the rule already names one, the
  // extra option shows their name as long as `people` still has them, and “someone who left”
  // otherwise.
  const takers = people.filter(({ worksWithTickets }) => worksWithTickets);
  // Counts as off until the status has loaded. A rule that already asks for it shows the checkbox
  // even then, so the action can still be seen and unticked.
  const hasQimo = useQimoStatus().data?.enabled === true;
  return (
    <>
      <fieldset className={fields.field}>
        <legend>{translate('…then')}</legend>
        <div className={panel.two}>
          <Select
            label={translate('File it under')}
            value={categoryId ?? ''}
            onChange={({ target }) => onChange({ categoryId: target.value || null })}
          >
            <option value="">{translate('No category')}</option>
            {categoryId && !categories.some(({ id }) => id === categoryId) && (
              <option value={categoryId}>{translate('a removed category')}</option>
            )}
            {categories.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
          <Select
            label={translate('Give it to')}
            value={personId ?? ''}
            onChange={({ target }) => onChange({ assigneeMembershipId: target.value || null })}
          >
            <option value="">{translate('Nobody in particular')}</option>
            {personId && !takers.some(({ membershipId }) => membershipId === personId) && (
              <option value={personId}>
                {people.find(({ membershipId }) => membershipId === personId)?.name ??
                  translate('someone who left')}
              </option>
            )}
            {takers.map(({ membershipId, name }) => (
              <option key={membershipId} value={membershipId}>
                {name}
              </option>
            ))}
          </Select>
          <Select
            label={translate('Priority')}
            value={priority ?? ''}
            onChange={({ target }) => onChange({ priority: (target.value || null) as Priority | null })}
          >
            <option value="">{translate('Leave it as it is')}</option>
            {PRIORITIES.map((value) => (
              <option key={value} value={value}>
                {translate(PRIORITY_LABELS[value])}
              </option>
            ))}
          </Select>
          <Select
            label={translate('And')}
            value={status ?? ''}
            onChange={({ target }) => onChange({ status: (target.value || null) as RuleStatus | null })}
          >
            <option value="">{translate('Leave it in Needs reply')}</option>
            <option value="done">{translate('Mark it done (no reply needed)')}</option>
            <option value="spam">{translate('Mark it as spam')}</option>
          </Select>
        </div>
      </fieldset>
      {(hasQimo || askKettoAi) && (
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={askKettoAi}
            onChange={({ target }) => onChange({ askKettoAi: target.checked })}
          />
          <span>
            {translate(
              'Let Halvo Qimo file it: it reads the email and chooses one of your categories and a priority, only where the ticket has none yet. It never sends anything.',
            )}
            {!hasQimo && translate(' (Halvo Qimo is off, so this does nothing until it is switched on.)')}
          </span>
        </label>
      )}
    </>
  );
}
