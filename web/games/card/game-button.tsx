import type { ComponentProps } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';

type GameButtonProps = Omit<ComponentProps<typeof Button>, 'busy' | 'disabled'> & {
  /** Something is on its way: it does nothing. */
  off: boolean;
  /** Something is missing before it can be pressed, and it looks so. */
  notYet?: boolean;
};

export const GameButton = ({ off, notYet = false, size = 'sm', ...button }: GameButtonProps) => (
  <Button {...button} size={size} disabled={off || notYet} aria-busy={(off && !notYet) || undefined} />
);
