/*
 * Shows a percentage field and hands its caller a number from 0 to 50, whatever is typed.
 */
import { clamp } from '#shared/boards/view.ts';
import { inEnglish } from '#shared/words.ts';
import { TextField } from '#web/foundation/ui/fields.tsx';
import style from './numbers.module.css';

/**
 * Bounds both the field and the clamp: 80 gives 50, an empty entry gives 0.
 */
const MOST = 50;

type Props = { label: string; value: number; onChange: (value: number) => void };

/** How far from the plan still counts as on plan, in percent. */
export const Tolerance = ({ label, value, onChange }: Props) => (
  <span className={style.tolerance}>
    <TextField
      type="number"
      min={0}
      max={MOST}
      label={label}
      value={value}
      onChange={({ target }) => onChange(clamp(Number(target.value) || 0, 0, MOST))}
    />
    <span>{inEnglish('%')}</span>
  </span>
);
