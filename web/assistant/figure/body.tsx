/*
 * Draws the figure itself in SVG: body, eyes, round glasses, and the antenna with its glow. The
 * pieces are separate and share one coordinate space, centred on x = 100 with y growing downwards,
 * so they fit together only inside the same drawing. The face chooses the eyes; the hat decides
 * where the stalk starts and how high the bulb sits.
 */
import { mascotColours as colours } from './colours.ts';
import type { Face } from './face.ts';
import style from './figure.module.css';
import type { Hat } from './outfits.ts';
import { sparkle } from './shapes.ts';

export const Body = () => (
  <>
    <ellipse cx="74" cy="183" rx="20" ry="11" fill={colours.feet} />
    <ellipse cx="126" cy="183" rx="20" ry="11" fill={colours.feet} />
    <g fill="none" stroke={colours.arms} strokeWidth="20" strokeLinecap="round">
      <path className={style.leftArm} d="M42 122Q22 128 19 148" />
      <path className={style.rightArm} d="M158 122Q178 128 181 148" />
    </g>
    <path
      fill={colours.body}
      d="M100 50C146 50 172 88 172 127C172 165 140 184 100 184S28 165 28 127C28 88 54 50 100 50Z"
    />
    <ellipse
      cx="74"
      cy="78"
      rx="25"
      ry="13"
      fill={colours.shine}
      opacity="0.55"
      transform="rotate(-28 74 78)"
    />
    <ellipse cx="54" cy="140" rx="12" ry="8" fill={colours.cheeks} opacity="0.8" />
    <ellipse cx="146" cy="140" rx="12" ry="8" fill={colours.cheeks} opacity="0.8" />
  </>
);

/**
 * The centres of the eyes, each 25 from the middle line. Eyes and round glasses both use them, so
 * they move together.
 */
const LEFT = 75;
const RIGHT = 125;
const HEIGHT = 117;

/** `lift`: looks up by so much. */
const OpenEyes = ({ lift = 0 }: { lift?: number }) => (
  <g>
    {[LEFT, RIGHT].map((x) => (
      <g key={x}>
        <ellipse cx={x} cy={HEIGHT - lift} rx="10.5" ry="14" fill={colours.ink} />
        <circle cx={x + 3.5} cy={HEIGHT - 6 - lift * 1.4} r="4.2" fill={colours.white} />
      </g>
    ))}
  </g>
);

/** `bend`: how far their middle hangs down; negative for those that smile. */
const ClosedEyes = ({ bend }: { bend: number }) => (
  <g fill="none" stroke={colours.ink} strokeWidth="6" strokeLinecap="round">
    {[LEFT, RIGHT].map((x) => (
      <path key={x} d={`M${x - 12} ${HEIGHT}Q${x} ${HEIGHT + bend} ${x + 12} ${HEIGHT}`} />
    ))}
  </g>
);

/**
 * Only the start is absolute; the curves are relative, so the same shape can be set on either eye
 * and the two strings joined into one path.
 */
const spiral = (x: number) => `M${x} ${HEIGHT}c2-5 9-2 7 4c-2 7-13 6-14-2c-1-11 12-16 19-7c5 7 2 16-5 19`;

/**
 * There is no default, so a new face needs a case here. The sparkles of `idea` come after the open
 * eyes and so lie on top of them.
 */
export function Eyes({ face }: { face: Face }) {
  switch (face) {
    case 'idea':
      return (
        <>
          <OpenEyes />
          <path fill={colours.yellow} d={[LEFT, RIGHT].map((x) => sparkle(x, HEIGHT, 11)).join('')} />
        </>
      );
    // The eyes rise by 7, from 117 to 110, and their highlights by 9.8, so the gaze seems to turn
    // up rather than the eyes just shifting.
    case 'thinking':
      return <OpenEyes lift={7} />;
    case 'sleepy':
      // `bend` moves the control point of the curve, and the line goes half as far: 11 lowers its
      // middle by 5.5, and the -15 below raises it by 7.5.
      return <ClosedEyes bend={11} />;
    case 'hooray':
      return <ClosedEyes bend={-15} />;
    case 'dizzy':
      return (
        <path
          fill="none"
          stroke={colours.ink}
          strokeWidth="4.5"
          strokeLinecap="round"
          d={spiral(LEFT) + spiral(RIGHT)}
        />
      );
    case 'numbers':
    case 'happy':
    case 'unsure':
      return <OpenEyes />;
  }
}

/** Round ones. The face that reckons has them, whatever it wears. */
export const Specs = () => (
  <g fill="none" stroke={colours.ink} strokeWidth="5" strokeLinecap="round">
    <circle cx={LEFT} cy={HEIGHT} r="20" fill={colours.white} fillOpacity="0.22" />
    <circle cx={RIGHT} cy={HEIGHT} r="20" fill={colours.white} fillOpacity="0.22" />
    <path d="M95 114Q100 110 105 114M55 112L34 106M145 112L166 106" />
  </g>
);

/** Where the stalk comes out of each hat. */
const HAT_TOPS: Partial<Record<Hat, number>> = {
  santa: 14,
  beanie: 2,
  flowers: 38,
  grad: 30,
  sunhat: 20,
  hardhat: 16,
  pumpkin: 8,
  party: 2,
  crown: 24,
};
/**
 * For hats without an entry above: none, `hearts` and `bunny`, which leave the top of the head
 * free. The body begins at y = 50, so the stalk starts just inside it.
 */
const HEAD_TOP = 54;
/**
 * Heights of the bulb's centre. The tall one is negative to clear the hats: with a radius of 11
 * the bulb ends at -13, above the highest stalk start of 2.
 */
const BULB = { short: 24, tall: -24 };

const bulbOf = (hat: Hat): number => (hat === 'none' ? BULB.short : BULB.tall);

type LightProps = { hat: Hat; colour: string };

/**
 * Shares its centre with the bulb and is 7 wider all round, so it shows as a rim when painted
 * before `Antenna`.
 */
export const Glow = ({ hat, colour }: LightProps) => (
  <circle cx="100" cy={bulbOf(hat)} r="18" fill={colour} />
);

/**
 * The stalk runs from the hat or head up to the bulb, from 54 to 24 without a hat and from 24 to
 * -24 with the crown. The bulb is painted after it and covers its upper end.
 */
export const Antenna = ({ hat, colour }: LightProps) => (
  <>
    <path
      d={`M100 ${HAT_TOPS[hat] ?? HEAD_TOP}V${bulbOf(hat)}`}
      stroke={colours.feet}
      strokeWidth="6"
      strokeLinecap="round"
    />
    <circle cx="100" cy={bulbOf(hat)} r="11" fill={colour} />
    <circle cx="96.5" cy={bulbOf(hat) - 4} r="3" fill={colours.white} opacity="0.9" />
  </>
);
