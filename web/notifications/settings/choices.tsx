/*
 * Gives tick boxes and radio groups a small second line under each label. Both are controlled: the
 * parent holds the value, and a change only calls back with the new one.
 */
import type { ReactNode } from 'react';
import controls from '#web/foundation/look/controls.module.css';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';

type TickProps = {
  label: string;
  hint?: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
};

/** A tick box with its words. */
export function Tick({ label, hint, checked, onChange }: TickProps) {
  return (
    <label className={controls.choice}>
      <input type="checkbox" checked={checked} onChange={({ target }) => onChange(target.checked)} />
      <WithHint label={label} hint={hint} />
    </label>
  );
}

/**
 * A missing or empty hint draws no small element, since React renders nothing for undefined or ''.
 */
const WithHint = ({ label, hint }: { label: ReactNode; hint: string | undefined }) => (
  <span>
    {label}
    {hint && <small>{hint}</small>}
  </span>
);

/**
 * Being generic, it hands onChange the caller's own union of values instead of a plain string.
 */
type ChoicesProps<Value extends string> = {
  legend: string;
  name: string;
  value: Value;
  onChange: (value: Value) => void;
  options: readonly { value: Value; label: string; hint?: string }[];
};

/** One of several, each with a second line that says what it means. */
export function Choices<Value extends string>({ options, ...choices }: ChoicesProps<Value>) {
  return (
    <RadioChoices
      {...choices}
      options={options.map(({ value, label, hint }) => ({
        value,
        label: <WithHint label={label} hint={hint} />,
      }))}
    />
  );
}
