import type { ComponentProps } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';

type GameButtonProps = Omit<ComponentProps<typeof Button>, 'busy' | 'disabled'> & { off: boolean };

/** While something is on its way it does nothing, and keeps the focus that `disabled` would take. */
export const GameButton = ({ off, onClick, size = 'sm', ...button }: GameButtonProps) => (
  <Button {...button} size={size} aria-disabled={off || undefined} onClick={off ? undefined : onClick} />
);
