import { type ReactNode, type RefObject, useEffect, useEffectEvent } from 'react';
import { classes } from '../look/classes.ts';
import menu from '../ui/menu.module.css';
import { openerOf, useFloating } from '../ui/use-floating.ts';
import style from './picker-frame.module.css';
import { placePicker } from './place-picker.ts';

type PickerFrameProps = {
  ref: RefObject<HTMLDivElement | null>;
  /** The button that opens the picker names it in `aria-controls`. */
  id: string;
  label: string;
  close: () => void;
  children: ReactNode;
};

/** What one picks from while one writes. It stands beside the text box, on phones at the foot of the screen. */
export function PickerFrame({ ref, id, label, close, children }: PickerFrameProps) {
  useFloating(ref, placePicker, close);
  useCloseOnEscape(ref, close);
  return (
    <div
      ref={ref}
      id={id}
      role="dialog"
      popover="manual"
      aria-label={label}
      className={classes(menu.menu, style.picker)}
    >
      {children}
    </div>
  );
}

/** Wherever the focus is. What lies under the picker stays open. */
function useCloseOnEscape(ref: RefObject<HTMLElement | null>, close: () => void): void {
  const leave = useEffectEvent(() => {
    if (ref.current?.contains(document.activeElement)) openerOf(ref.current)?.focus();
    close();
  });
  useEffect(() => {
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape' || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      leave();
    };
    document.addEventListener('keydown', onKeyDown, true);
    return () => document.removeEventListener('keydown', onKeyDown, true);
  }, []);
}
