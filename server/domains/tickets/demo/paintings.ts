/** What the demo company's customers photographed. */

type Colour = readonly [red: number, green: number, blue: number];

/** The colour of a point; `y` goes from 0 to 1, `x` as far as the picture is wide. */
export type Painting = (x: number, y: number) => Colour;

/**
 * Blends channel by channel: a share of 0 gives `from`, 1 gives `to`, and 0.25 between 100 and 200
 * gives 125. The results are not rounded, so a channel can be a fraction.
 */
const mix = (from: Colour, to: Colour, share: number): Colour => {
  // Callers pass raw distances and slopes that leave the range from 0 to 1, such as `away * 2.2`
  // or `heat * 3 - 1`. Without the clamp a channel could run past both colours, even below 0 or
  // above 255.
  const part = Math.min(1, Math.max(0, share));
  // `map` is typed as an array of any length, so the cast restores the triple. It holds because
  // the list of indexes has exactly three entries.
  return [0, 1, 2].map(
    (index) => (from[index] ?? 0) * (1 - part) + (to[index] ?? 0) * part,
  ) as unknown as Colour;
};

/** The way from a point to a line between two others. */
function distance(x: number, y: number, [ax, ay, bx, by]: readonly [number, number, number, number]): number {
  // The point's shadow on the line, as a share of its length: 0 at the first end, 1 at the second.
  // The two ends must differ, because a line without length would make this 0 / 0 and the distance
  // NaN.
  const along = ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / ((bx - ax) ** 2 + (by - ay) ** 2);
  // Keeps the nearest point between the two ends. For the point (2, 0) and the line from (0, 0) to
  // (1, 0), `along` is 2 and becomes 1, so the distance is 1. Unclamped it would be 0, and each
  // bar would run on across the picture. It also gives the strokes round ends.
  const at = Math.min(1, Math.max(0, along));
  return Math.hypot(x - ax - at * (bx - ax), y - ay - at * (by - ay));
}

/** The lines of a digit, in a box of 1 by 2. */
const BARS = {
  top: [0, 0, 1, 0],
  topRight: [1, 0, 1, 1],
  bottomRight: [1, 1, 1, 2],
  bottom: [0, 2, 1, 2],
  bottomLeft: [0, 1, 0, 2],
  topLeft: [0, 0, 0, 1],
  middle: [0, 1, 1, 1],
} as const;
/**
 * One row for each character, from left to right; the row's index becomes `place` and moves the
 * character along. The order of bars within a row does not matter, since only the nearest one
 * counts.
 */
const F28: readonly (readonly (keyof typeof BARS)[])[] = [
  ['top', 'topLeft', 'bottomLeft', 'middle'],
  ['top', 'topRight', 'middle', 'bottomLeft', 'bottom'],
  ['top', 'topRight', 'bottomRight', 'bottom', 'bottomLeft', 'topLeft', 'middle'],
];

/**
 * Each point is decided by the first `return` it reaches, so the order of the checks is the order
 * of the layers: knobs, then bare panel, then the window with its digits. The panel is lightest
 * around (0.5, 0.2) and darkens with the distance from there.
 */
export const paintBoilerDisplay: Painting = (x, y) => {
  const panel = mix([236, 238, 240], [196, 200, 206], Math.hypot(x - 0.5, y - 0.2));
  // The centres are 0.5 apart and the rings reach out only 0.11, so no point belongs to both knobs
  // and the loop may return at the first hit.
  for (const knob of [0.42, 0.92]) {
    const away = Math.hypot(x - knob, y - 0.8);
    // The disc, with a pointer from its centre upwards. The shading reaches a share of at most 0.4
    // at the rim, so the pointer with its full share of 1 stays visible along its whole length.
    if (away < 0.1)
      return mix(
        [70, 74, 82],
        [120, 124, 132],
        distance(x, y, [knob, 0.8, knob, 0.71]) < 0.008 ? 1 : away * 4,
      );
    // Only the ring between 0.1 and 0.11 is left here, because the disc has returned already.
    if (away < 0.11) return [160, 163, 170];
  }
  // Has to come after the knobs: they lie below 0.6, outside the window, and would be painted over
  // as panel if this ran first.
  if (x < 0.27 || x > 1.07 || y < 0.2 || y > 0.6) return panel;
  // The width of a digit; the height is twice that, 0.25. The digits therefore fill y from 0.275
  // to 0.525 inside the window, and they start at x 0.37, 0.6 and 0.83. A larger size needs a
  // larger step than 0.23, or the digits touch.
  const size = 0.125;
  // Moves and scales the point into the box of each digit, then keeps the distance to the nearest
  // bar of all three. The result is in units of a digit's width, not of the picture: 0.1 here is
  // 0.0125 there.
  const away = Math.min(
    ...F28.flatMap((bars, place) =>
      bars.map((bar) => distance((x - 0.37 - place * 0.23) / size, (y - 0.275) / size, BARS[bar])),
    ),
  );
  // Within 0.1 of a bar the point is lit. Around it a glow fades out, starting at a share of 0.22
  // and reaching the dark background at about 0.45.
  return away < 0.1 ? [255, 186, 64] : mix([120, 62, 10], [24, 20, 22], away * 2.2);
};

/** As a camera sees them that shows the heat: three are warm, two are not. */
export const paintRadiators: Painting = (x, y) => {
  // Cuts the picture into columns of 0.356, one radiator in each. Five of them reach to x 1.78; a
  // wider picture would begin a sixth, which counts as cold.
  const place = Math.floor(x / 0.356);
  // The place inside the column, so that one set of edges serves every radiator: x 0.8 is in
  // column 2, at 0.088.
  const within = x - place * 0.356;
  // Leaves 0.04 free on both sides, so neighbours stand 0.08 apart.
  const isRadiator = within > 0.04 && within < 0.316 && y > 0.3 && y < 0.82;
  // Both kinds are warmer at the top. From top to bottom a warm one falls from 0.95 to 0.69, a
  // cold one from 0.28 to 0.176.
  const warmth = place < 3 ? 0.95 - (y - 0.3) * 0.5 : 0.28 - (y - 0.3) * 0.2;
  // The absolute sine repeats about every 0.035, which draws nearly eight ribs across a radiator.
  // It takes away 0.12 at most, so a warm radiator never drops below 0.57.
  const rib = Math.abs(Math.sin(within * 90)) * 0.12;
  // The wall stays at 0.12, except in the warm columns, where it gains up to 0.16 near y 0.25,
  // just above the radiators. That makes 0.28 at most, so the wall never reaches the orange part
  // of the scale.
  const heat = isRadiator ? warmth - rib : 0.12 + (place < 3 ? 0.16 * (1 - Math.abs(y - 0.25)) : 0);
  // The scale has three stretches, and each starts with the colour the last one ended on, so no
  // edge shows. Wall and cold radiators stay in this first one.
  if (heat < 0.33) return mix([18, 8, 60], [110, 20, 140], heat * 3);
  // Multiplying by 3 and taking off 1 or 2 turns each third into a share from 0 to 1: a heat of
  // 0.8 gives 0.4 of the way from orange to yellow. Just above 0.33 the share is slightly
  // negative, which `mix` clamps.
  return heat < 0.66
    ? mix([110, 20, 140], [240, 100, 40], heat * 3 - 1)
    : mix([240, 100, 40], [255, 236, 150], heat * 3 - 2);
};

/**
 * Works from front to back, and the first match wins: pipe, drops, bucket, puddle, then the tiles.
 * The puddle begins at y 0.77 and the bucket ends at 0.78, so checking the puddle first would let
 * it cover the bucket's foot.
 */
export const paintUnderTheCounter: Painting = (x, y) => {
  // The brightest line is at 0.293, a little above the pipe's middle at 0.3, which makes the pipe
  // look round and lit from above.
  if (Math.abs(y - 0.3) < 0.022) return mix([222, 160, 120], [120, 70, 45], Math.abs(y - 0.293) * 45);
  // Two short strokes at x 0.38, the middle of the bucket. The upper one begins right at the lower
  // edge of the pipe, at 0.322, so it seems to hang there.
  if (distance(x, y, [0.38, 0.33, 0.38, 0.345]) < 0.008 || distance(x, y, [0.38, 0.44, 0.38, 0.45]) < 0.007)
    return [120, 170, 205];
  // Half the bucket's width at this height: 0.13 at the rim, about 0.095 at the foot. It means
  // something only between 0.56 and 0.78, which the next check makes sure of.
  const half = 0.13 - (y - 0.56) * 0.16;
  // Shades from the left end of the rim, x 0.25, to the right end, 0.51, where the share is 0.78.
  if (y > 0.56 && y < 0.78 && Math.abs(x - 0.38) < half)
    return mix([208, 62, 52], [140, 30, 30], (x - 0.25) * 3);
  // Scaling both axes turns the ellipse into a circle of radius 1, so the same number tests the
  // edge and shades the water, from light in the middle to dark at the rim.
  const puddle = Math.hypot((x - 0.42) / 0.3, (y - 0.84) / 0.07);
  if (puddle < 1) return mix([196, 214, 226], [120, 146, 166], puddle);
  const isFloor = y > 0.7;
  // Floor joints run diagonally, wall joints straight. In JavaScript `%` keeps the sign of its
  // left side, so a negative `x - y` would pass as smaller than 0.006 and turn much of the left
  // floor into joint. Adding 2 prevents that, and as ten times 0.2 it does not shift the pattern.
  const joint = isFloor
    ? (x + y) % 0.2 < 0.006 || (x - y + 2) % 0.2 < 0.006
    : x % 0.12 < 0.004 || y % 0.12 < 0.004;
  if (joint) return [150, 148, 142];
  // Both surfaces darken downwards by the picture's own `y`, not by their own height, so the floor
  // starts at a share of 0.7 already.
  return isFloor ? mix([176, 168, 156], [140, 132, 122], y) : mix([232, 232, 226], [186, 188, 186], y);
};
