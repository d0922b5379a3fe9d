import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../look/classes.ts';
import style from './button.module.css';
import { Spinner } from './loading.tsx';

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
  type = 'button',
  ...attributes
}: ButtonProps) {
  return (
    <button
      {...attributes}
      type={type}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classes(buttonLook({ variant, size, block }), className)}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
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

export function IconButton({
  label,
  icon,
  size,
  className,
  type = 'button',
  ...attributes
}: IconButtonProps) {
  return (
    <button
      title={label}
      {...attributes}
      type={type}
      aria-label={label}
      className={classes(iconButtonLook(size), className)}
    >
      {icon}
    </button>
  );
}
