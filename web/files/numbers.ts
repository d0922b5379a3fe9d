export const clamp = (value: number, least: number, most: number): number =>
  Math.max(least, Math.min(most, value));

/** With so many digits behind the point. */
export const rounded = (value: number, digits: number): number =>
  Math.round(value * 10 ** digits) / 10 ** digits;
