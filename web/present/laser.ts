import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';

/** Where the presenter points, in the units of that slide. */
export type Laser = { slide: number; x: number; y: number };

/** Null when the pointer is gone. */
export const laserOf = ({ slide, x, y }: Extract<PresentationMessage, { t: 'laser' }>): Laser | null =>
  x === null || y === null ? null : { slide, x, y };
