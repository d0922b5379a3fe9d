/*
 * Draws one coloured peg as an SVG, with a number of dots that tells its colour without relying on
 * sight of it. The colour index picks both the name, used for label and fill, and the dot pattern.
 */
import { type CodeColour, codeColours } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './peg.module.css';

/**
 * The `Record` type makes a colour without a word a type error.
 */
export const colourWords: Record<CodeColour, Word> = {
  red: wordKey('red'),
  orange: wordKey('orange'),
  yellow: wordKey('yellow'),
  green: wordKey('green'),
  blue: wordKey('blue'),
  purple: wordKey('purple'),
};

/** As on dice: whoever cannot tell the colours counts them. */
const dots: readonly (readonly (readonly [x: number, y: number])[])[] = [
  [[12, 12]],
  [
    [8, 8],
    [16, 16],
  ],
  [
    [7, 7],
    [12, 12],
    [17, 17],
  ],
  [
    [8, 8],
    [16, 8],
    [8, 16],
    [16, 16],
  ],
  [
    [7, 7],
    [17, 7],
    [12, 12],
    [7, 17],
    [17, 17],
  ],
  [
    [8, 6.5],
    [16, 6.5],
    [8, 12],
    [16, 12],
    [8, 17.5],
    [16, 17.5],
  ],
];

type PegProps = {
  /** An index into `codeColours`; null: hidden. */
  colour: number | null;
  /** Something around it says what it is. */
  isNamed?: boolean;
};

export function Peg({ colour, isNamed = false }: PegProps) {
  // Index 0 has one dot, index 2 has three. A null colour, or an index without a name, leaves
  // `name` undefined and gives the peg the hidden look and label.
  const name = colour === null ? undefined : codeColours[colour];
  const label = name ? translate(colourWords[name]) : translate('Code hidden');
  return (
    <svg
      viewBox="0 0 24 24"
      {...(isNamed ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label })}
      className={classes(style.peg, name ? undefined : style.hidden)}
      style={name && { fill: `var(--peg-${name})` }}
    >
      <circle cx="12" cy="12" r="11" />
      {colour !== null &&
        dots[colour]?.map(([x, y]) => (
          <circle key={`${x} ${y}`} cx={x} cy={y} r="1.9" className={style.dot} />
        ))}
    </svg>
  );
}
