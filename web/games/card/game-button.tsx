import type { ComponentProps } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import style from './game-button.module.css';

type GameButtonProps = Omit<ComponentProps<typeof Button>, 'busy' | 'disabled'> & {
  /** Something is on its way: it does nothing, and keeps the focus that `disabled` would take. */
  off: boolean;
  /** Something is missing before it can be pressed, and it looks so. */
  notYet?: boolean;
};

export function GameButton({
  off,
  notYet = false,
  onClick,
  size = 'sm',
  className,
  ...button
}: GameButtonProps) {
  const isOff = off || notYet;
  return (
    <Button
      {...button}
      size={size}
      className={classes(notYet ? style.notYet : off && style.busy, className)}
      aria-disabled={isOff || undefined}
      onClick={isOff ? undefined : onClick}
    />
  );
}
