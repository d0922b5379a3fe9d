import type { ReactNode } from 'react';
import controls from '#web/foundation/look/controls.module.css';

type TickProps = {
  checked: boolean;
  /** Its change is on the way. It keeps the focus meanwhile. */
  busy?: boolean;
  disabled?: boolean;
  hint?: ReactNode;
  onChange: (checked: boolean) => void;
  children: ReactNode;
};

/** A tick box that saves at once and shows what is saved. */
export const Tick = ({ checked, busy = false, disabled = false, hint, onChange, children }: TickProps) => (
  <label className={controls.choice}>
    <input
      type="checkbox"
      checked={checked}
      disabled={disabled}
      aria-disabled={busy || undefined}
      onChange={({ target }) => {
        if (!busy) onChange(target.checked);
      }}
    />
    <span>
      {children}
      {hint && <small>{hint}</small>}
    </span>
  </label>
);
