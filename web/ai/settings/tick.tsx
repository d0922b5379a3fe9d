import { type ReactNode, useState } from 'react';
import controls from '#web/foundation/look/controls.module.css';

type TickProps = {
  checked: boolean;
  /** Another change is on the way. The box keeps the focus meanwhile. */
  busy?: boolean;
  disabled?: boolean;
  hint?: ReactNode;
  /** Saves it. Once that is over, the box shows what is saved. */
  onChange: (checked: boolean) => Promise<unknown>;
  children: ReactNode;
};

/** A tick box that saves at once. */
export function Tick({ checked, busy = false, disabled = false, hint, onChange, children }: TickProps) {
  const [wanted, setWanted] = useState<boolean | null>(null);
  const isBusy = busy || wanted !== null;
  const save = async (next: boolean) => {
    setWanted(next);
    // Whoever saves it tells why it failed.
    await onChange(next).catch(() => {});
    setWanted(null);
  };
  return (
    <label className={controls.choice}>
      <input
        type="checkbox"
        checked={wanted ?? checked}
        disabled={disabled}
        aria-disabled={isBusy || undefined}
        onChange={({ target }) => {
          if (!isBusy) void save(target.checked);
        }}
      />
      <span>
        {children}
        {hint && <small>{hint}</small>}
      </span>
    </label>
  );
}
