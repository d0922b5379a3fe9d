/*
 * Draws the fields of one step of the chat tree and reports changes upwards. It keeps no copy of
 * the step: every field shows what it was given, and a change hands a complete new step to
 * `onChange`, from where it comes back as a prop. The kind decides which fields appear, and inner
 * parts for choices, the next step and fixed lists of values work in the same controlled way. Refs
 * serve only to move the focus after choices are added or removed.
 */
import { Plus, X } from 'lucide-react';
import { useId, useRef } from 'react';
import {
  CHAT_FLOW_LIMITS,
  type CollectedField,
  type EndOutcome,
  type LiveChatStep,
  type LiveChatStepKind,
} from '#shared/vocabulary/chat-flow.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './assistant.module.css';
import { changeFlowStepKind } from './flow-changes.ts';

/**
 * A record over the whole union, so a new kind does not compile until it has its words here. The
 * order of the keys is the order of the options. The words are keys that `Choice` translates while
 * drawing, not when the module loads.
 */
const flowStepKindChoices: Record<LiveChatStepKind, Word> = {
  say: wordKey('Say'),
  ask: wordKey('Ask'),
  collect: wordKey('Take a detail'),
  end: wordKey('End'),
};
const flowDetailFields: Record<CollectedField, Word> = {
  name: wordKey('Name'),
  phone: wordKey('Phone'),
  email: wordKey('Email'),
  other: wordKey('Other'),
};
const flowOutcomes: Record<EndOutcome, Word> = {
  wrap: wordKey('Wrap up'),
  person: wordKey('Hand to a person (hot lead)'),
};

/** A step as the lists of where to go next name it. */
type OtherStep = { id: string; name: string };

/**
 * The parent owns the step; nothing here changes it in place.
 */
type FlowStepProps = {
  step: LiveChatStep;
  /**
   * Counted from 1, as people read it, while places in the tree count from 0.
   */
  n: number;
  /**
   * Undefined also while the editor is not showing problems yet, so it does not prove that the
   * step is complete.
   */
  problem: string | undefined;
  /**
   * Leaves out the step itself, so it cannot be chosen as its own successor. A loop through
   * another step can still be chosen.
   */
  others: readonly OtherStep[];
  /**
   * Expects the whole step, not just the changed field, because it takes the old one's place in
   * the tree.
   */
  onChange: (step: LiveChatStep) => void;
  onRemove: () => void;
};

/**
 * A change of kind goes through `changeFlowStepKind`, which carries over just the id and the
 * words. Turning a question into “Say” and back again therefore leaves two empty choices, without
 * the former labels and links.
 */
export function FlowStep({ step, n, problem, others, onChange, onRemove }: FlowStepProps) {
  const headingId = useId();
  return (
    <div role="group" aria-labelledby={headingId} className={style.entry}>
      <header>
        <h3 id={headingId}>{translate('Step {n}', { n })}</h3>
        <Button variant="ghost" size="sm" onClick={onRemove}>
          {translate('Remove step')}
        </Button>
      </header>
      <Choice
        label={translate('Kind')}
        value={step.kind}
        labels={flowStepKindChoices}
        onChange={(kind) => onChange(changeFlowStepKind(step, kind))}
      />
      <TextArea
        label={step.kind === 'ask' ? translate('Question') : translate('Words')}
        error={problem}
        rows={2}
        maxLength={CHAT_FLOW_LIMITS.text}
        value={step.text}
        onChange={({ target }) => onChange({ ...step, text: target.value })}
      />
      {step.kind === 'ask' && <Choices {...{ step, others, onChange }} />}
      {step.kind === 'collect' && (
        <div className={style.pair}>
          <Choice
            label={translate('Detail to take')}
            value={step.field}
            labels={flowDetailFields}
            onChange={(field) => onChange({ ...step, field })}
          />
          <TextField
            dir="auto"
            label={translate('Label')}
            hint={translate('What the team sees this detail called.')}
            maxLength={CHAT_FLOW_LIMITS.label}
            value={step.label}
            onChange={({ target }) => onChange({ ...step, label: target.value })}
          />
        </div>
      )}
      {(step.kind === 'say' || step.kind === 'collect') && (
        <NextStep next={step.next} others={others} onChange={(next) => onChange({ ...step, next })} />
      )}
      {step.kind === 'end' && (
        <Choice
          label={translate('At the end')}
          value={step.outcome}
          labels={flowOutcomes}
          onChange={(outcome) => onChange({ ...step, outcome })}
        />
      )}
    </div>
  );
}

/**
 * Narrowed to questions, since the other kinds have no choices. The caller checks the kind before
 * it draws `Choices`.
 */
type AskStep = Extract<LiveChatStep, { kind: 'ask' }>;

function Choices({ step, others, onChange }: Pick<FlowStepProps, 'others' | 'onChange'> & { step: AskStep }) {
  const { choices } = step;
  const list = useRef<HTMLDivElement>(null);
  // Each change replaces the list as a whole and leaves the question's id and words alone.
  const change = (next: AskStep['choices']) => onChange({ ...step, choices: next });
  /** Once the choices are as they will be. */
  const focusChoice = (place: number) =>
    requestAnimationFrame(() => list.current?.children[place]?.querySelector('input')?.focus());
  return (
    <>
      <div ref={list} className={style.choices}>
        {choices.map((choice, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- a choice is its place: nothing else tells two empty ones apart
          <div key={place} role="group" aria-label={translate('Choice {n}', { n: place + 1 })}>
            <TextField
              dir="auto"
              label={translate('Choice')}
              maxLength={CHAT_FLOW_LIMITS.label}
              value={choice.label}
              onChange={({ target }) => change(choices.with(place, { ...choice, label: target.value }))}
            />
            <NextStep
              next={choice.next}
              others={others}
              onChange={(next) => change(choices.with(place, { ...choice, next }))}
            />
            <IconButton
              icon={<X />}
              label={translate('Remove choice')}
              disabled={choices.length <= CHAT_FLOW_LIMITS.choicesLeast}
              onClick={() => {
                change(choices.toSpliced(place, 1));
                // `choices` is still the list before the removal, so its last remaining place is
                // the length less two. Of three choices, removing the third focuses place 1;
                // removing the first focuses place 0, where the former second now stands.
                focusChoice(Math.min(place, choices.length - 2));
              }}
            />
          </div>
        ))}
      </div>
      <div>
        <Button
          variant="secondary"
          size="sm"
          icon={<Plus />}
          disabled={choices.length >= CHAT_FLOW_LIMITS.choicesMost}
          onClick={() => {
            // The new choice leads nowhere yet. It goes to the end, so the old length is its
            // place: with two choices, the focus goes to place 2.
            change([...choices, { label: '', next: null }]);
            focusChoice(choices.length);
          }}
        >
          {translate('Add a choice')}
        </Button>
      </div>
    </>
  );
}

type NextStepProps = {
  /**
   * Null means that the chat stops after this step or choice.
   */
  next: string | null;
  others: readonly OtherStep[];
  onChange: (next: string | null) => void;
};

/**
 * Options carry strings, so the empty string stands for null in both directions: null is shown as
 * “Stop here”, and choosing that hands null back. This relies on step ids not being empty.
 */
function NextStep({ next, others, onChange }: NextStepProps) {
  return (
    <Select
      label={translate('Then go to')}
      value={next ?? ''}
      onChange={({ target }) => onChange(target.value || null)}
    >
      <option value="">{translate('Stop here')}</option>
      {others.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </Select>
  );
}

/**
 * `Value` ties the three together: the labels must cover every possible value, and `onChange`
 * hands back one of them.
 */
type ChoiceProps<Value extends string> = {
  label: string;
  value: Value;
  labels: Record<Value, Word>;
  onChange: (value: Value) => void;
};

/**
 * `Object.keys` and `target.value` are typed as plain strings. Both casts hold because the options
 * are made from the keys of `labels`, so nothing else can be chosen.
 */
function Choice<Value extends string>({ label, value, labels, onChange }: ChoiceProps<Value>) {
  return (
    <Select label={label} value={value} onChange={({ target }) => onChange(target.value as Value)}>
      {(Object.keys(labels) as Value[]).map((one) => (
        <option key={one} value={one}>
          {translate(labels[one])}
        </option>
      ))}
    </Select>
  );
}
