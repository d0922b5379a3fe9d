/*
 * Draws a labelled group of toggle buttons in which the option equal to the current value shows as
 * pressed; it keeps no state, so a press only calls onPick and the look changes once the parent
 * passes a new value.
 */
import style from './breathe.module.css';

type BreatheChoiceProps<Value> = {
  label: string;
  value: Value;
  /**
   * The values also serve as React keys, so they must differ within one list.
   */
  options: readonly { value: Value; label: string; sub?: string }[];
  onPick: (value: Value) => void;
};

/** One of a few, all in sight. */
export const BreatheChoice = <Value extends string | number>({
  label,
  value,
  options,
  onPick,
}: BreatheChoiceProps<Value>) => (
  <div role="group" aria-label={label} className={style.choice}>
    <span aria-hidden="true">{label}</span>
    <div>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onPick(option.value)}
        >
          {option.label}
          {option.sub && <small> {option.sub}</small>}
        </button>
      ))}
    </div>
  </div>
);
