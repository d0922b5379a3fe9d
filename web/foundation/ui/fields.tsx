/*
 * Draws labelled form controls and ties the text fields and the select to their hints and errors.
 * Those make one id with `useId` and hand it both to `FieldFrame`, which derives the ids of its
 * texts from it, and to `describedBy`, which points the control at them. The select and the switch
 * also ask `useRest` whether they rest, and ignore changes while they do. Values stay with the
 * caller.
 */
import { ChevronDown, CircleAlert } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '../look/classes.ts';
import controls from '../look/controls.module.css';
import { inOwnOrder } from '../words.ts';
import style from './fields.module.css';
import { useRest } from './use-rest.ts';

/**
 * `optional` only adds words to the label and sets nothing on the control.
 */
type FieldTexts = { label: ReactNode; hint?: ReactNode; error?: ReactNode; optional?: boolean };

/** Lays out one control: the label above it, the hint before it, the error after it. */
export function FieldFrame({
  id,
  label,
  hint,
  error,
  optional,
  children,
}: FieldTexts & { id: string; children: ReactNode }) {
  return (
    <div className={style.field}>
      <label htmlFor={id}>
        {label}
        {optional && <span className={style.optional}>{inEnglish(' (optional)')}</span>}
      </label>
      {hint && (
        <span id={`${id}-hint`} className={style.hint}>
          {hint}
        </span>
      )}
      {children}
      {error && (
        <span id={`${id}-err`} className={style.error}>
          <CircleAlert />
          {typeof error === 'string' ? inOwnOrder(error) : error}
        </span>
      )}
    </div>
  );
}

/** What ties a control to the hint and the error that its frame shows. */
export function describedBy(id: string, { hint, error }: Pick<FieldTexts, 'hint' | 'error'>) {
  // The suffixes must match those in `FieldFrame`: id `x` with both texts gives `x-hint x-err`. A
  // text that is missing adds no id, since its element is not drawn either.
  const ids = [hint && `${id}-hint`, error && `${id}-err`].filter(Boolean);
  // React leaves out an attribute that is undefined, but would write an empty string.
  return { 'aria-invalid': error ? true : undefined, 'aria-describedby': ids.join(' ') || undefined };
}

export function TextField({
  label,
  hint,
  error,
  optional,
  className,
  ...control
}: FieldTexts & ComponentProps<'input'>) {
  const id = useId();
  // `id` comes after the spread, so a caller's own id cannot part the control from its label and
  // texts.
  return (
    <FieldFrame {...{ id, label, hint, error, optional }}>
      <input
        {...control}
        {...describedBy(id, { hint, error })}
        id={id}
        className={classes(style.control, className)}
      />
    </FieldFrame>
  );
}

export function TextArea({
  label,
  hint,
  error,
  optional,
  className,
  ...control
}: FieldTexts & ComponentProps<'textarea'>) {
  const id = useId();
  // `describedBy` also comes after the spread: even its undefined replaces an `aria-describedby`
  // or `aria-invalid` from the caller.
  return (
    <FieldFrame {...{ id, label, hint, error, optional }}>
      <textarea
        {...control}
        {...describedBy(id, { hint, error })}
        id={id}
        className={classes(style.control, className)}
      />
    </FieldFrame>
  );
}

export function Select({
  label,
  hint,
  error,
  optional,
  className,
  onChange,
  ...attributes
}: FieldTexts & ComponentProps<'select'>) {
  const id = useId();
  // `onChange` was taken out of `attributes` above, so the hook does not see it, and the element
  // has to choose its handler itself.
  const { rests, control } = useRest(attributes);
  return (
    <FieldFrame {...{ id, label, hint, error, optional }}>
      <span className={style.select}>
        <select
          {...attributes}
          {...control}
          {...describedBy(id, { hint, error })}
          onChange={rests ? changeNothing : onChange}
          id={id}
          className={classes(style.control, className)}
        />
        <ChevronDown />
      </span>
    </FieldFrame>
  );
}

/**
 * React warns about a controlled field without a handler. With this one the state stays as it was,
 * and React puts the old value back.
 */
const changeNothing = () => {};

/** On or off, at once. It goes into a label that names it. */
export function Switch({ onChange, ...attributes }: Omit<ComponentProps<'input'>, 'type' | 'role'>) {
  const { rests, control } = useRest(attributes);
  // `type` and `role` follow both spreads, so neither can turn this into another kind of input.
  return (
    <input
      {...attributes}
      {...control}
      type="checkbox"
      // oxlint-disable-next-line jsx-a11y/role-has-required-aria-props -- a tick box tells its state by itself
      role="switch"
      onChange={rests ? changeNothing : onChange}
    />
  );
}

type RadioChoicesProps<Value extends string> = {
  legend: ReactNode;
  /**
   * Browsers group radio buttons by this name within a form, so two sets in one form need
   * different names.
   */
  name: string;
  value: Value;
  /**
   * Gets the option's own typed value, not the string that the event carries.
   */
  onChange: (value: Value) => void;
  /** `text`: a second line. */
  options: readonly { value: Value; label: ReactNode; text?: string; icon?: ReactNode }[];
};

export function RadioChoices<Value extends string>({
  legend,
  name,
  value,
  onChange,
  options,
}: RadioChoicesProps<Value>) {
  // Each value is also the React key, so no two options may share one.
  return (
    <fieldset className={style.field}>
      <legend>{legend}</legend>
      <div className={controls.choices}>
        {options.map((option) => (
          <label key={option.value} className={controls.choice}>
            <input
              type="radio"
              name={name}
              value={option.value}
              checked={option.value === value}
              onChange={() => onChange(option.value)}
            />
            {option.icon}
            <span>
              {option.label}
              {option.text && <small>{option.text}</small>}
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}
