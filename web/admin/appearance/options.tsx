import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import style from './appearance.module.css';

type OptionsProps = { legend: string; className?: string | undefined; children: ReactNode };

/** Choices side by side. Their heading stands above them, and is read out with them. */
export const Options = ({ legend, className, children }: OptionsProps) => (
  <fieldset className={classes(style.options, className)}>
    <legend className={text.hidden}>{legend}</legend>
    {children}
  </fieldset>
);

type OptionRadioProps<Value extends string> = {
  name: string;
  value: Value;
  current: Value;
  onPick: (value: Value) => void;
  children: ReactNode;
};

/** One of several choices, as a card that shows what it does. */
export function OptionRadio<Value extends string>({
  name,
  value,
  current,
  onPick,
  children,
}: OptionRadioProps<Value>) {
  return (
    <label className={style.option}>
      <input
        type="radio"
        name={name}
        value={value}
        checked={value === current}
        className={text.hidden}
        onChange={() => onPick(value)}
      />
      {children}
    </label>
  );
}
