import type { CSSProperties } from 'react';

type Colours = { tile: string; circle: string; screen: string };

/** A middle tone for the tile, a lighter one for the circle in it, and a very dark one for the whole screen. */
const ofHue = (hue: number): Colours => ({
  tile: `oklch(0.4 0.06 ${hue})`,
  circle: `oklch(0.55 0.09 ${hue})`,
  screen: `oklch(0.21 0.03 ${hue})`,
});

/** Teal, purple, brick red, blue, olive and plum. */
export const callTilePalette: readonly Colours[] = [195, 300, 35, 255, 112, 345].map(ofHue);

/** A person has the same colours in every call and on every device. */
export function callTileColours(identity: string): CSSProperties {
  let hash = 0;
  for (let at = 0; at < identity.length; at++) hash = (hash * 31 + identity.charCodeAt(at)) >>> 0;
  const { tile, circle, screen } = callTilePalette[hash % callTilePalette.length] as Colours;
  return { '--tile': tile, '--circle': circle, '--screen': screen } as CSSProperties;
}
