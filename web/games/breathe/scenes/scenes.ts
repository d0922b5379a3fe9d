/** What each scene looks like. Sizes are fractions of the window's, or its own units. */
import type { BreathingScene } from '../breathing.ts';

/**
 * What a scene paints on. Ground and frames share the one `context`, so whatever alpha, clip or
 * scale a painter sets has to be put back before it returns.
 */
export type Paper = {
  context: CanvasRenderingContext2D;
  w: number;
  h: number;
  /** Shows again what stands still there. Each frame begins so wherever the one before has painted. */
  clear: (x: number, y: number, width: number, height: number) => void;
};

/** `s` is its size, `r` an angle or where it is in its swing, `v` its speed. */
export type Particle = { x: number; y: number; s: number; r: number; v: number; colour: string };

/**
 * `isStill` stops the steps that move particles. Those steps are counted in frames, while swings
 * and twinkling are worked out from `seconds`.
 */
type Clock = { seconds: number; isStill: boolean };

/**
 * The ground is painted first, for `clear` brings it back. The list of particles is readonly, but
 * `draw` moves the particles themselves: at the next frame they still hold the place where they
 * were last painted, and that is what is cleared.
 */
export type Scene = {
  /** How many particles it has. */
  count: number;
  /** Where they begin, unless they may be anywhere. */
  seed?: (paper: Paper, index: number) => Partial<Particle>;
  /** What stands still. */
  paintGround: (paper: Paper) => void;
  /** What moves, one step on. */
  draw: (paper: Paper, particles: readonly Particle[], clock: Clock) => void;
};

const TURN = 2 * Math.PI;
/**
 * Evenly spread, from `least` up to but not including `most`. Either may be negative.
 */
export const within = (least: number, most: number): number => least + Math.random() * (most - least);

/**
 * Spreads the colours evenly from top to bottom: three of them land at 0, 0.5 and 1. It needs at
 * least two, since one alone would divide 0 by 0 and `addColorStop` throws on that.
 */
function paintSky({ context, w, h }: Paper, ...colours: readonly string[]): void {
  const sky = context.createLinearGradient(0, 0, 0, h);
  for (const [place, colour] of colours.entries()) sky.addColorStop(place / (colours.length - 1), colour);
  fill(context, sky, () => context.rect(0, 0, w, h));
}

/**
 * Begins the path and fills it, so `shape` should only add to it. Several shapes in one call are
 * filled as one.
 */
function fill(context: CanvasRenderingContext2D, style: string | CanvasGradient, shape: () => void): void {
  context.fillStyle = style;
  context.beginPath();
  shape();
  context.fill();
}

const circle = (context: CanvasRenderingContext2D, x: number, y: number, radius: number) => {
  // Goes to where the arc starts. Without it, a second circle in the same path would be joined to
  // the first by a straight line.
  context.moveTo(x + radius, y);
  context.arc(x, y, radius, 0, TURN);
};

/** Fills from the bottom up to a line, which is drawn in steps of so many units. */
function fillBelow(
  { context, w, h }: Paper,
  colour: string,
  step: number,
  heightAt: (x: number) => number,
): void {
  fill(context, colour, () => {
    context.moveTo(0, h);
    // Runs one step past the width and holds x at `w`, so the line ends exactly at the right edge.
    // With a width of 90 and steps of 20, the last points are at 80 and 90.
    for (let x = 0; x < w + step; x += step) context.lineTo(Math.min(x, w), heightAt(Math.min(x, w)));
    context.lineTo(w, h);
  });
}

/**
 * A whole wave is 2π times `period` long: 110 gives about 691 units. The sine is taken away from
 * `base`, as y grows downwards, so a positive one lifts the line.
 */
type Wave = { base: number; amplitude: number; period: number; phase: number };
const fillWave = (paper: Paper, colour: string, { base, amplitude, period, phase }: Wave) =>
  fillBelow(paper, colour, 20, (x) => base - Math.sin(x / period + phase) * amplitude);

/** Stars stay where they are and twinkle. */
function drawStars(
  { context, clear }: Paper,
  stars: readonly Particle[],
  colour: string,
  lightOf: (star: Particle) => number,
) {
  // All are cleared before the first is drawn, or the box of one star could wipe out a neighbour
  // just painted. The extra unit on each side takes in the soft edge: size 2 clears 6 by 6.
  for (const { x, y, s } of stars) clear(x - s - 1, y - s - 1, 2 * s + 2, 2 * s + 2);
  context.fillStyle = colour;
  for (const star of stars) {
    context.globalAlpha = lightOf(star);
    context.beginPath();
    context.arc(star.x, star.y, star.s, 0, TURN);
    context.fill();
  }
  // Alpha stays set on the context, and would make what is painted next as faint as the last star.
  context.globalAlpha = 1;
}

const leaves: Scene = {
  count: 26,
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#f2c98a', '#8e5a3c');
    fill(context, 'rgb(70 40 30 / 0.35)', () => {
      context.ellipse(0.5 * w, 1.05 * h, 0.8 * w, 0.25 * h, 0, 0, TURN);
    });
  },
  draw: ({ context, w, h, clear }, particles, { seconds, isStill }) => {
    // Uses the places of the last frame, so it comes before any leaf moves. A leaf reaches 9 times
    // its size whichever way it is turned, so the square holds it at every angle.
    for (const { x, y, s } of particles) clear(x - 9 * s - 1, y - 9 * s - 1, 18 * s + 2, 18 * s + 2);
    for (const leaf of particles) {
      if (!isStill) {
        leaf.y += 0.6 * leaf.v;
        // `r` shifts the sway, so that leaves do not all drift the same way at once.
        leaf.x += 0.5 * Math.sin(0.8 * seconds + leaf.r);
        leaf.r += 0.01 * leaf.v;
        // Starts again above the window at a new place across. The 20 units hide the jump for
        // sizes up to about 2.2, as a leaf reaches 9 times its size.
        if (leaf.y > h + 20) Object.assign(leaf, { x: within(0, w), y: -20 });
      }
      const { x, y, s, r, colour } = leaf;
      // The tilt rocks by up to one radian either way around `r`, which itself grows slowly as the
      // leaf falls.
      fill(context, colour, () => context.ellipse(x, y, 9 * s, 4.5 * s, r + Math.sin(seconds + r), 0, TURN));
    }
  },
};

/**
 * From the farthest wave to the nearest. The index sets height, swing, length and speed, so the
 * order matters.
 */
const WAVES = ['#5fa8c4', '#3d8aab', '#2a6f92', '#1d5677'];

const ocean: Scene = {
  count: 0,
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#bfe0ee', '#f6e6cf');
    fill(context, 'rgb(255 244 214 / 0.9)', () => circle(context, 0.86 * w, 0.14 * h, 0.07 * Math.min(w, h)));
  },
  draw: (paper, _, { seconds, isStill }) => {
    // Each wave covers all that is below its line.
    paper.clear(0, 0.45 * paper.h - 8, paper.w, 16);
    // Only the first wave borders on the sky. It swings 6 units about 0.45 of the height, within
    // the 8 cleared on either side; the others are painted over the sea before them, from 0.58,
    // 0.71 and 0.84.
    for (const [band, colour] of WAVES.entries()) {
      const shift = isStill ? 0 : (0.25 + 0.1 * band) * seconds;
      const base = (0.45 + 0.13 * band) * paper.h;
      fillBelow(
        paper,
        colour,
        8,
        (x) => base + (6 + 3 * band) * Math.sin(x / (70 + 20 * band) + shift + band),
      );
    }
  },
};

/**
 * Where the wet ground begins, as a share of the height. The ground and the colour of the drops
 * both go by it.
 */
const WET = 0.88;

const rain: Scene = {
  count: 140,
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#2c3e50', '#4c6274');
    fill(context, 'rgb(20 30 40 / 0.6)', () => context.rect(0, WET * h, w, (1 - WET) * h));
  },
  draw: ({ context, w, h, clear }, particles, { isStill }) => {
    // A drop leans 2 units to the left and is 12 times its size long; the box adds a unit around
    // that.
    for (const { x, y, s } of particles) clear(x - 3, y - 1, 4, 12 * s + 2);
    if (!isStill) {
      for (const drop of particles) {
        drop.y += 6 * drop.v + 3;
        drop.x -= 1;
        // Drops drift left as they fall, so new ones may begin up to 40 units beyond the right
        // edge, which would otherwise stay emptier.
        if (drop.y > h) Object.assign(drop, { x: within(0, w + 40), y: -10 });
      }
    }
    // The ground lies over the rain, and shows it darker.
    for (const [colour, isOnGround] of [
      ['rgb(200 220 235 / 0.45)', false],
      ['rgb(92 106 118 / 0.45)', true],
    ] as const) {
      // One path and one stroke for all drops of a colour, so that where two cross the half-clear
      // colour does not add up.
      context.beginPath();
      for (const { x, y, s } of particles) {
        // The comparison is made before `!==`. The upper end decides: at a height of 1000, a drop
        // at 870 is still in the air and one at 890 is on the ground.
        if (y > WET * h !== isOnGround) continue;
        context.moveTo(x, y);
        context.lineTo(x - 2, y + 12 * s);
      }
      context.lineWidth = 1;
      context.strokeStyle = colour;
      context.stroke();
    }
  },
};

const night: Scene = {
  count: 120,
  // Keeps the stars above the hills. At a height of 800 they go down to 600, and the hills rise to
  // 632 at most.
  seed: ({ h }) => ({ y: within(0, 0.75 * h) }),
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#0b1026', '#2b2350');
    fill(context, '#f4ecd2', () => circle(context, 0.25 * w, 0.25 * h, 0.07 * h));
    fillBelow(paper, '#141029', 20, (x) => 0.82 * paper.h - 18 * Math.sin(x / 90) - 6 * Math.sin(x / 37));
  },
  draw: (paper, particles, { seconds, isStill }) => {
    const { w, h } = paper;
    // The same centre and radius as the moon in `paintGround`, with 3 units to spare. Stars are
    // painted after the ground and would otherwise shine in front of it, so the two must change
    // together.
    const isBehindMoon = ({ x, y }: Particle) => Math.hypot(x - 0.25 * w, y - 0.25 * h) < 0.07 * h + 3;
    // The light swings between 0.4 and 0.9, each star at its own speed `v` and from its own start
    // `r`.
    drawStars(
      paper,
      particles.filter((star) => !isBehindMoon(star)),
      '#ffffff',
      ({ v, r }) => (isStill ? 0.7 : 0.4 + 0.5 * Math.abs(Math.sin(seconds * v + r))),
    );
  },
};

/** Where a trunk stands, how thick it is, and whether it is a dark one. */
const TRUNKS: readonly (readonly [place: number, width: number, isDark: boolean])[] = [
  [0.05, 0.5, false],
  [0.16, 0.9, true],
  [0.27, 0.6, false],
  [0.4, 1.2, true],
  [0.52, 0.55, false],
  [0.63, 1, true],
  [0.76, 0.7, false],
  [0.87, 1.3, true],
  [0.96, 0.5, false],
];

const stream: Scene = {
  count: 40,
  // The water begins at 0.75 of the height, so each ripple starts a little below its edge.
  seed: ({ h }) => ({ y: within(0.77 * h, h), v: within(0.2, 0.5) }),
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#17321f', '#2f5a3a');
    const shade = context.createLinearGradient(0, 0, 0, 0.22 * h);
    shade.addColorStop(0, 'rgb(8 22 12 / 0.85)');
    shade.addColorStop(1, 'rgb(8 22 12 / 0)');
    fill(context, shade, () => context.rect(0, 0, w, 0.22 * h));
    for (const [place, factor, isDark] of TRUNKS) {
      const width = 0.034 * w * factor;
      // Trunks begin above the window, which keeps most of their rounded tops out of sight.
      const top = -0.02 * w;
      fill(context, isDark ? '#0f1f14' : '#1d3a26', () =>
        context.roundRect(place * w - width / 2, top, width, 0.75 * h - top, width / 2),
      );
    }
    // Flattened, so that it is gone where it ends.
    const light = context.createRadialGradient(0, 0, 0, 0, 0, 0.75 * w);
    light.addColorStop(0, 'rgb(60 110 70 / 0.35)');
    light.addColorStop(1, 'rgb(60 110 70 / 0)');
    context.save();
    context.translate(w / 2, 0);
    // Squeezes a circle of radius 0.75 w to a depth of 0.3 h. At 1000 by 600 the factor is 180 /
    // 750 = 0.24.
    context.scale(1, (0.3 * h) / (0.75 * w));
    fill(context, light, () => context.rect(-w / 2, 0, w, 0.75 * w));
    // Without this the water would be shifted and flattened like the light.
    context.restore();
    fill(context, '#5f98ad', () => context.rect(0, 0.75 * h, w, 0.25 * h));
  },
  draw: ({ context, w, clear }, particles, { isStill }) => {
    for (const { x, y, s } of particles) clear(x - 1, y - 1, 14 * s + 2, 2);
    context.beginPath();
    for (const ripple of particles) {
      if (!isStill) {
        ripple.x += ripple.v;
        // Goes back to the left in its own row. The 40 units hide a ripple up to 2.8 in size, as
        // it is 14 times that long.
        if (ripple.x > w + 40) ripple.x = -40;
      }
      context.moveTo(ripple.x, ripple.y);
      context.lineTo(ripple.x + 14 * ripple.s, ripple.y);
    }
    context.lineWidth = 1;
    context.strokeStyle = 'rgb(235 248 252 / 0.55)';
    context.stroke();
  },
};

const snow: Scene = {
  count: 160,
  seed: () => ({ s: within(1, 3), v: within(0.3, 0.8) }),
  paintGround: (paper) => {
    const { context, w, h } = paper;
    paintSky(paper, '#2c3e5a', '#8aa2bf');
    fill(context, 'rgb(240 246 252 / 0.95)', () => context.rect(0, 0.88 * h, w, 0.12 * h));
  },
  draw: ({ context, w, h, clear }, particles, { seconds, isStill }) => {
    // Wherever it was in its swing.
    for (const { x, y, s } of particles) clear(x - 9 - s, y - s - 1, 18 + 2 * s, 2 * s + 2);
    fill(context, 'rgb(255 255 255 / 0.9)', () => {
      for (const [index, flake] of particles.entries()) {
        if (!isStill) {
          // A flake goes on falling behind the snowy ground, where it is not drawn, until it
          // starts again at the top.
          flake.y += flake.v;
          if (flake.y > h + 5) Object.assign(flake, { x: within(0, w), y: -5 });
        }
        // On the ground it is snow like all the other.
        if (flake.y > 0.88 * h) continue;
        // The swing is added only for drawing, so `x` stays the middle of it, which is what the
        // clearing above counts on.
        circle(context, flake.x + 8 * Math.sin(seconds / 1.5 + index), flake.y, flake.s);
      }
    });
  },
};

const FIRE = 0.8;
const campfireColours = ['#ffb347', '#ff7f3f', '#ffd27f'];
/**
 * Up to 6% of the width to either side of the middle: from 440 to 560 in a width of 1000.
 */
const overFire = ({ w }: Pick<Paper, 'w'>) => w / 2 + within(-0.06 * w, 0.06 * w);

const campfire: Scene = {
  count: 60,
  // Spreads the sparks over the whole climb, so that the first frame does not send them all up
  // from the fire together. The colours take turns by index.
  seed: (paper, index) => ({
    x: overFire(paper),
    y: within(0.15 * paper.h, FIRE * paper.h),
    s: within(0.8, 1.8),
    v: within(0.3, 0.9),
    colour: campfireColours[index % campfireColours.length],
  }),
  paintGround: (paper) => {
    paintSky(paper, '#0d0a14', '#2a1810');
    fillWave(paper, '#120c0a', { base: 0.84 * paper.h, amplitude: 6, period: 110, phase: 0 });
  },
  draw: (paper, particles, { seconds, isStill }) => {
    const { context, w, h, clear } = paper;
    // The glow, and the sparks above it.
    const reach = Math.max(0.36 * h, 0.06 * w + 8);
    // Holds the glow at its largest, 1.04 × h / 3 or about 0.347 h, and the sparks, which stray
    // 0.06 w plus 4 of swing and their own radius. It starts above 0.12 h, where they turn back.
    const lit = [w / 2 - reach, 0.1 * h, 2 * reach, 0.9 * h] as const;
    clear(...lit);
    context.save();
    context.beginPath();
    context.rect(...lit);
    // The hill below is filled over the full width. Outside the cleared part its soft edge would
    // be laid on again and grow darker with each frame.
    context.clip();
    // Between -1 and 1: the radius changes by 4%, and the alpha runs from 0.30 to 0.40.
    const flicker = Math.sin(seconds / 2);
    const radius = (h / 3) * (1 + 0.04 * flicker);
    const glow = context.createRadialGradient(w / 2, FIRE * h, 0, w / 2, FIRE * h, radius);
    glow.addColorStop(0, `rgb(255 150 60 / ${(0.35 + 0.05 * flicker).toFixed(2)})`);
    glow.addColorStop(1, 'rgb(255 150 60 / 0)');
    fill(context, glow, () => context.rect(w / 2 - radius, FIRE * h - radius, 2 * radius, 2 * radius));
    // The glow has just been painted over the hill, so the hill goes on again, with the same
    // numbers as in `paintGround` to meet the parts left standing.
    fillWave(paper, '#120c0a', { base: 0.84 * h, amplitude: 6, period: 110, phase: 0 });
    for (const spark of particles) {
      if (!isStill) {
        spark.y -= spark.v;
        if (spark.y < 0.12 * h) Object.assign(spark, { x: overFire(paper), y: FIRE * h });
      }
      // 0 at the fire and 1 at 0.12 h, where the spark is taken back, so it has faded out by then.
      // At a height of 1000, a spark at 460 has risen 340 / 680 = 0.5 and gets an alpha of 0.45.
      const risen = Math.min(1, Math.max(0, (FIRE * h - spark.y) / (0.68 * h)));
      context.globalAlpha = 0.9 * (1 - risen);
      fill(context, spark.colour, () =>
        circle(context, spark.x + 4 * Math.sin(seconds / 1.2 + spark.r), spark.y, spark.s),
      );
    }
    // Lifts the clip and also puts back the alpha that the last spark left.
    context.restore();
  },
};

const dusk: Scene = {
  count: 30,
  seed: ({ h }) => ({ y: within(0, 0.5 * h), s: within(0.6, 1.5) }),
  paintGround: (paper) => {
    const { h } = paper;
    paintSky(paper, '#3b1f4e', '#f28c5b', '#f7c98a');
    fillWave(paper, '#2a1830', { base: 0.8 * h, amplitude: 14, period: 120, phase: 0 });
    // A nearer hill in the same colour, with shorter waves and shifted, so that the two lines do
    // not run alike.
    fillWave(paper, '#2a1830', { base: 0.88 * h, amplitude: 10, period: 70, phase: 1.3 });
  },
  draw: (paper, particles, { seconds, isStill }) =>
    drawStars(paper, particles, 'rgb(255 240 220)', ({ v, r }) =>
      isStill ? 0.6 : 0.15 + 0.6 * Math.abs(Math.sin(seconds * v * 0.5 + r)),
    ),
};

/**
 * The type asks for a scene under each name in `BreathingScene`, so a new name does not compile
 * until it has one here.
 */
export const scenes: Readonly<Record<BreathingScene, Scene>> = {
  leaves,
  ocean,
  rain,
  night,
  stream,
  snow,
  campfire,
  dusk,
};
