import { type ComponentProps, type ReactNode, useState } from 'react';
import { classes } from '../look/classes.ts';
import style from './button.module.css';
import { Spinner } from './loading.tsx';

/**
 * A button without a look. One that goes off while it has the focus keeps it, as the keys would else begin at the top of
 * the page: it then says that it is off and does nothing, and is off for the browser, too, once the focus has left it.
 */
export function PlainButton({
  disabled = false,
  type = 'button',
  onClick,
  onFocus,
  onBlur,
  ...attributes
}: ComponentProps<'button'>) {
  const [hasFocus, setHasFocus] = useState(false);
  const rests = disabled && hasFocus;
  return (
    <button
      {...attributes}
      type={type}
      disabled={disabled && !hasFocus}
      aria-disabled={rests || attributes['aria-disabled']}
      onFocus={(event) => {
        setHasFocus(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        // It is still the one that has the focus when only the window has lost it.
        setHasFocus(document.activeElement === event.currentTarget);
        onBlur?.(event);
      }}
      onClick={(event) => {
        if (rests) {
          // Neither its form nor what it stands in takes this for a press.
          event.preventDefault();
          event.stopPropagation();
        } else onClick?.(event);
      }}
    />
  );
}

export type ButtonLook = {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger' | 'danger-solid';
  size?: 'sm' | 'md' | 'lg';
  /** Full width. */
  block?: boolean;
};

/** A button's class, for links that look like one. */
export function buttonLook({ variant = 'primary', size = 'md', block }: ButtonLook = {}): string {
  return classes(style.button, style[variant], style[size], block && style.block);
}

type ButtonProps = ButtonLook & ComponentProps<'button'> & { busy?: boolean; icon?: ReactNode };

export function Button({
  variant,
  size,
  block,
  busy = false,
  icon,
  disabled = false,
  className,
  children,
  ...attributes
}: ButtonProps) {
  return (
    <PlainButton
      {...attributes}
      disabled={disabled || busy}
      aria-busy={busy || attributes['aria-busy']}
      className={classes(buttonLook({ variant, size, block }), className)}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </PlainButton>
  );
}

type IconButtonProps = Omit<ComponentProps<'button'>, 'children'> & {
  /** Its name and its tooltip. */
  label: string;
  icon: ReactNode;
  size?: 'sm' | 'md';
};

/** An icon button's class, for links that look like one. */
export const iconButtonLook = (size?: 'sm' | 'md'): string =>
  classes(style.icon, size === 'sm' && style.iconSmall);

export function IconButton({ label, icon, size, className, ...attributes }: IconButtonProps) {
  return (
    <PlainButton
      title={label}
      {...attributes}
      aria-label={label}
      className={classes(iconButtonLook(size), className)}
    >
      {icon}
    </PlainButton>
  );
}
