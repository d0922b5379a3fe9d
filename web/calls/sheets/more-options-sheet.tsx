/*
 * Shows a list of actions as buttons in a call sheet, with room for further content below them.
 * MoreOptionsSheet is the same sheet with a fixed title, while other callers give OptionsSheet
 * their own.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { translate } from '#web/foundation/words.ts';
import { CallSheet } from '../public/call-sheet.tsx';
import style from './more-options-sheet.module.css';

export type MoreOption = {
  id: string;
  icon: ReactNode;
  label: string;
  hint?: string;
  /**
   * Left undefined for a plain action, which then has no pressed state at all; false marks a
   * switch that is off.
   */
  pressed?: boolean;
  onPick: () => void;
};

type MoreOptionsSheetProps = { items: readonly MoreOption[]; onClose: () => void; children?: ReactNode };

/** What one rarely changes in a call. */
export const MoreOptionsSheet = (sheet: MoreOptionsSheetProps) => (
  <OptionsSheet {...sheet} title={translate('More options')} />
);

export function OptionsSheet({ title, items, onClose, children }: MoreOptionsSheetProps & { title: string }) {
  return (
    <CallSheet title={title} onClose={onClose}>
      <div className={style.items}>
        {items.map(({ id, icon, label, hint, pressed, onPick }) => (
          <button
            key={id}
            type="button"
            aria-pressed={pressed}
            onClick={() => {
              // Closing comes first, so that an onPick which opens another sheet is not undone by
              // the onClose that follows.
              onClose();
              onPick();
            }}
          >
            {icon}
            <span>
              {label}
              {hint && <small>{hint}</small>}
            </span>
            {pressed && <Check />}
          </button>
        ))}
      </div>
      {children}
    </CallSheet>
  );
}
