import { type FocusEvent, useState } from 'react';

type Given<Control> = {
  disabled?: boolean | undefined;
  'aria-disabled'?: boolean | 'true' | 'false' | undefined;
  onFocus?: ((event: FocusEvent<Control>) => void) | undefined;
  onBlur?: ((event: FocusEvent<Control>) => void) | undefined;
};

/**
 * For a control that can be off, as many are while something is saved. One that has the focus keeps it then, as the keys would
 * else begin at the top of the page: it `rests`, which means that it says so and has to do nothing. Once the focus has left it,
 * it is off for the browser, too. `control`: its attributes.
 */
export function useRest<Control extends Element>({
  disabled = false,
  'aria-disabled': isSaidOff,
  onFocus,
  onBlur,
}: Given<Control>) {
  const [hasFocus, setHasFocus] = useState(false);
  const rests = disabled && hasFocus;
  return {
    rests,
    control: {
      disabled: disabled && !hasFocus,
      'aria-disabled': rests || isSaidOff,
      onFocus: (event: FocusEvent<Control>) => {
        setHasFocus(true);
        onFocus?.(event);
      },
      onBlur: (event: FocusEvent<Control>) => {
        // It is still the one that has the focus when only the window has lost it.
        setHasFocus(document.activeElement === event.currentTarget);
        onBlur?.(event);
      },
    },
  };
}
