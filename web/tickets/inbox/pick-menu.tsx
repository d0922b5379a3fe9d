/*
 * Draws a button with a filter's name and current choice, and a menu with one radio item for each
 * option. The caller holds the choice: a press closes the menu and reports through `onPick`, and
 * the new `value` comes back as a prop.
 */
import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Menu } from '#web/foundation/ui/menu.tsx';
import style from './filter-bar.module.css';

type PickMenuProps<Value extends string> = {
  label: string;
  value: Value;
  /**
   * Order matters: the first option is the resting state, and any other pick marks the button.
   */
  options: readonly { value: Value; label: string }[];
  onPick: (value: Value) => void;
  /** Items below the options, which do something else. */
  more?: (close: () => void) => ReactNode;
};

/** One filter of a list: its name and what is picked, which opens the others. */
export function PickMenu<Value extends string>({
  label,
  value,
  options,
  onPick,
  more,
}: PickMenuProps<Value>) {
  // Found in `options` itself, so comparing it with `options[0]` by identity works. A value that
  // no option has gives undefined: the button then shows no choice, yet is marked if there are
  // options.
  const picked = options.find((option) => option.value === value);
  return (
    <Menu
      align="left"
      trigger={(attributes) => (
        <button
          type="button"
          className={classes(controls.pick, style.pick, picked !== options[0] && style.picked)}
          {...attributes}
        >
          <span>{label}</span> <b className={text.clip}>{picked?.label}</b>
          <ChevronDown />
        </button>
      )}
      items={(close) => (
        <>
          {options.map((option) => (
            <button
              key={option.value}
              type="button"
              role="menuitemradio"
              aria-checked={option.value === value}
              onClick={() => {
                close();
                // Pressing what is picked already closes the menu and reports nothing.
                if (option.value !== value) onPick(option.value);
              }}
            >
              {option.label}
            </button>
          ))}
          {more?.(close)}
        </>
      )}
    />
  );
}
