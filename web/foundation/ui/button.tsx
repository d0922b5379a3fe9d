import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../look/classes.ts';
import style from './button.module.css';
import { Spinner } from './loading.tsx';
import { useRest } from './use-rest.ts';

/** A button without a look. Like all of the kit's, it keeps the focus while it is off. */
export function PlainButton({ type = 'button', onClick, ...attributes }: ComponentProps<'button'>) {
  const { rests, control } = useRest(attributes);
  return (
    <button
      {...attributes}
      {...control}
      type={type}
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
