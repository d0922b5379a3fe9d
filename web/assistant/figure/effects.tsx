/*
 * Draws the small things around the figure, picked by its face alone: five faces have drawings of
 * their own, and happy, numbers and dizzy get none. The tables hold places in the 200 by 200 units
 * of the layer that SibboFigure puts them in, and the result is bare SVG shapes that need an svg
 * around them. There is no state here: another face simply gives other shapes.
 */
import { mascotColours as colours } from './colours.ts';
import type { Face } from './face.ts';
import style from './figure.module.css';
import { sparkle } from './shapes.ts';

/**
 * The x of an entry is also its React key when drawn, so no two entries of one table may share an
 * x.
 */
const DOTS = [
  { x: 160, y: 58, r: 5.5 },
  { x: 176, y: 39, r: 8 },
  { x: 195, y: 14, r: 11 },
];
/**
 * Two open strokes in the form of a Z, the lower one 20 units wide and the upper one 24.
 */
const LETTERS = ['M152 46H172L152 66H172', 'M178 12H202L178 36H202'];
/**
 * Middle and reach: the first runs from 8 to 36 across and from 42 to 70 down.
 */
const SPARKLES = [
  { x: 22, y: 56, r: 14 },
  { x: 178, y: 48, r: 17 },
  { x: 190, y: 96, r: 10 },
];
/**
 * Two pieces have a y below 0, above the drawing's own box, so they show only where the svg lets
 * its content overflow.
 */
const PAPER = [
  { x: 12, y: 40, colour: colours.red, isDot: false },
  { x: 34, y: 4, colour: colours.yellow, isDot: true },
  { x: 60, y: 24, colour: colours.blue, isDot: false },
  { x: 80, y: -12, colour: colours.green, isDot: true },
  { x: 128, y: -4, colour: colours.pink, isDot: false },
  { x: 146, y: 26, colour: colours.orange, isDot: true },
  { x: 168, y: 0, colour: colours.blue, isDot: false },
  { x: 188, y: 44, colour: colours.yellow, isDot: false },
];

/** What happens around the figure. Each of several things starts a little later than the one before it. */
export function Effects({ face }: { face: Face }) {
  if (face === 'thinking') {
    return DOTS.map(({ x, y, r }) => (
      <circle key={x} className={style.dot} cx={x} cy={y} r={r} fill={colours.lights.thinking.colour} />
    ));
  }
  if (face === 'sleepy') {
    return LETTERS.map((letter) => (
      <path
        key={letter}
        className={style.letter}
        d={letter}
        fill="none"
        stroke={colours.muted}
        strokeWidth="6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    ));
  }
  if (face === 'unsure') {
    // A drop: its tip is at 160 62, and the arc with radius 13 closes it below, from x 174 round
    // to 148.
    return <path fill="#7cc4f8" d="M160 62C168 74 174 81 174 89A13 13 0 0 1 148 89C148 81 153 74 160 62Z" />;
  }
  if (face === 'idea') {
    return SPARKLES.map(({ x, y, r }) => (
      <path key={x} className={style.sparkle} d={sparkle(x, y, r)} fill={colours.yellow} />
    ));
  }
  if (face === 'hooray') {
    // For a dot, x and y are its middle, but for a strip they are its upper left corner.
    return PAPER.map(({ x, y, colour, isDot }) =>
      isDot ? (
        <circle key={x} className={style.paper} cx={x} cy={y} r="6" fill={colour} />
      ) : (
        <rect key={x} className={style.paper} x={x} y={y} width="9" height="15" rx="2" fill={colour} />
      ),
    );
  }
  return null;
}
