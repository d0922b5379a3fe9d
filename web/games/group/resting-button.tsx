import type { ComponentProps } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { GameButton } from '../card/game-button.tsx';
import style from './resting-button.module.css';

type RestingButtonProps = Omit<ComponentProps<typeof GameButton>, 'off'> & { rests: boolean };

/** Looks off while there is nothing to press it for, and keeps the focus that `disabled` would take. */
export const RestingButton = ({ rests, className, ...button }: RestingButtonProps) => (
  <GameButton
    {...button}
    off={rests}
    className={classes(className, rests && (button.variant === 'ghost' ? style.bare : style.filled))}
  />
);
