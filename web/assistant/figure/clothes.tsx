/*
 * Holds the drawings for what the figure can wear: hats, glasses and one extra. They use the
 * coordinates of the body, centred on x = 100, and bring no `svg` element of their own, so they
 * belong inside the drawing that holds the body. Each kind has a table of ready-made elements,
 * built once when the module loads, and a small component that looks up the chosen one. The pieces
 * take no settings; a name is all that selects them.
 */
import type { ReactNode } from 'react';
import { Specs } from './body.tsx';
import { mascotColours as colours } from './colours.ts';
import type { Extra, Glasses, Hat } from './outfits.ts';
import { heart, sparkle, star } from './shapes.ts';

/**
 * Ends at the same height on both sides, 44 and 156, each 56 from the middle. With the control
 * points at 42 the curve peaks at y = 52, close to the top of the body at 50. `hearts`, `bunny`
 * and `flowers` are fixed to it.
 */
const headband = 'M44 82C52 42 148 42 156 82';
/**
 * Five petals: each circle is drawn 8 above the centre and then turned about it in steps of 72
 * degrees, a fifth of a full turn. The yellow middle comes last and covers where they meet. `x` is
 * the key, so flowers side by side need different ones.
 */
const flower = (x: number, y: number, colour: string) => (
  <g key={x}>
    {[0, 72, 144, 216, 288].map((turn) => (
      <circle key={turn} cx={x} cy={y - 8} r="7" fill={colour} transform={`rotate(${turn} ${x} ${y})`} />
    ))}
    <circle cx={x} cy={y} r="5" fill={colours.yellow} />
  </g>
);

/**
 * The type asks for a drawing for each hat but `none`. Within a hat the order is the depth, as SVG
 * paints later shapes over earlier ones: the white brim of `santa` covers the lower edge of the
 * cap, and the band of `bunny` covers the feet of the ears. A hat that covers the top of the head
 * also needs its height in `HAT_TOPS` in body.tsx, a little inside its outline: the middle flower
 * reaches up to 36, and its stalk starts at 38. Without an entry the stalk starts at the head.
 */
const HATS: Record<Exclude<Hat, 'none'>, ReactNode> = {
  santa: (
    <>
      <path fill={colours.red} d="M48 70C52 32 78 12 106 14C140 16 160 34 166 62C152 46 146 52 152 70Z" />
      <rect x="40" y="60" width="120" height="21" rx="10.5" fill={colours.white} />
      <circle cx="168" cy="64" r="12" fill={colours.fluff} />
    </>
  ),
  beanie: (
    <>
      <path fill={colours.blue} d="M46 74C46 32 70 16 100 16S154 32 154 74Z" />
      <path
        fill="none"
        stroke={colours.white}
        strokeOpacity="0.4"
        strokeWidth="4"
        d="M68 66C68 42 74 28 84 20M100 66V18M132 66C132 42 126 28 116 20"
      />
      <rect x="38" y="62" width="124" height="21" rx="10" fill="#2f6fd8" />
      <circle cx="100" cy="13" r="12" fill={colours.fluff} />
    </>
  ),
  hearts: (
    <>
      <path fill="none" stroke={colours.pink} strokeWidth="7" strokeLinecap="round" d={headband} />
      <path fill="none" stroke={colours.muted} strokeWidth="4" d="M72 56L56 24M128 56L144 24" />
      <path fill={colours.red} d={heart(54, 16, 25) + heart(146, 16, 25)} />
    </>
  ),
  bunny: (
    <>
      <g fill={colours.fluff}>
        <ellipse cx="68" cy="22" rx="14" ry="38" transform="rotate(-12 68 22)" />
        <ellipse cx="132" cy="22" rx="14" ry="38" transform="rotate(12 132 22)" />
      </g>
      <g fill={colours.cheeks}>
        <ellipse cx="68" cy="24" rx="7" ry="27" transform="rotate(-12 68 24)" />
        <ellipse cx="132" cy="24" rx="7" ry="27" transform="rotate(12 132 24)" />
      </g>
      <path fill="none" stroke={colours.fluff} strokeWidth="8" strokeLinecap="round" d={headband} />
    </>
  ),
  flowers: (
    <>
      <path fill="none" stroke={colours.green} strokeWidth="7" strokeLinecap="round" d={headband} />
      {flower(47, 76, colours.pink)}
      {flower(70, 57, colours.white)}
      {flower(100, 51, colours.red)}
      {flower(130, 57, colours.white)}
      {flower(153, 76, colours.pink)}
    </>
  ),
  grad: (
    <>
      <path fill={colours.ink} d="M56 44V72Q100 56 144 72V44Z" />
      <path fill="#463460" d="M100 14L176 42L100 68L24 42Z" />
      <path fill="none" stroke={colours.yellow} strokeWidth="4" d="M100 41L158 48V72" />
      <rect x="152" y="70" width="12" height="19" rx="4" fill={colours.yellow} />
    </>
  ),
  sunhat: (
    <>
      <ellipse cx="100" cy="72" rx="88" ry="16" fill={colours.straw} />
      <path fill={colours.straw} d="M56 70C56 32 74 18 100 18S144 32 144 70Q100 82 56 70Z" />
      <path fill={colours.pink} d="M56 58V70Q100 82 144 70V58Q100 70 56 58Z" />
    </>
  ),
  hardhat: (
    <>
      <path fill={colours.yellow} d="M44 70C44 30 70 18 100 18S156 30 156 70Z" />
      <path fill="#e8ae1c" d="M90 16H110V66H90Z" />
      <rect x="32" y="62" width="136" height="15" rx="7.5" fill="#f5bd2e" />
    </>
  ),
  pumpkin: (
    <>
      <path
        fill="none"
        stroke={colours.green}
        strokeWidth="9"
        strokeLinecap="round"
        d="M100 24Q99 14 106 8"
      />
      <g fill={colours.orange} stroke="#d96f1c" strokeWidth="3">
        <ellipse cx="70" cy="50" rx="27" ry="27" />
        <ellipse cx="130" cy="50" rx="27" ry="27" />
        <ellipse cx="100" cy="49" rx="27" ry="30" />
      </g>
      <path fill={colours.green} d="M104 20C116 6 134 10 138 20C126 28 114 28 104 20Z" />
    </>
  ),
  party: (
    <>
      <path fill={colours.blue} d="M100 6L144 74Q100 90 56 74Z" />
      <path fill={colours.yellow} d="M85 29L115 29L123 42Q100 50 77 42Z" />
      <path fill={colours.pink} d="M69 54Q100 66 131 54L139 66Q100 80 61 66Z" />
      <circle cx="100" cy="8" r="10" fill={colours.red} />
    </>
  ),
  crown: (
    <>
      <path fill={colours.yellow} d="M50 78L42 28L74 50L100 18L126 50L158 28L150 78Q100 90 50 78Z" />
      <circle cx="72" cy="68" r="6" fill={colours.red} />
      <circle cx="100" cy="71" r="7" fill={colours.blue} />
      <circle cx="128" cy="68" r="6" fill={colours.green} />
    </>
  ),
};
/**
 * The test for `none` also narrows the type to the keys of the table, so the lookup needs no
 * fallback.
 */
export const HatPiece = ({ hat }: { hat: Hat }) => (hat === 'none' ? null : HATS[hat]);

/** What holds them, from eye to eye and back to where ears would be. */
const frame = 'M93 112Q100 107 107 112M52 110L33 104M148 110L167 104';

/**
 * `frame` is painted first so that the lenses hide its ends: those of `sun` reach from 51 to 97
 * and from 103 to 149, over the ends at 52, 93, 107 and 148. `round` does without it, because
 * `Specs` has its own bridge and sides. The hearts and stars are centred on 74 and 126, one unit
 * further out than the eyes.
 */
const GLASSES: Record<Exclude<Glasses, 'none'>, ReactNode> = {
  sun: (
    <>
      <path fill="none" stroke={colours.ink} strokeWidth="5" strokeLinecap="round" d={frame} />
      <rect x="51" y="101" width="46" height="32" rx="13" fill={colours.ink} />
      <rect x="103" y="101" width="46" height="32" rx="13" fill={colours.ink} />
      <path
        stroke={colours.white}
        strokeOpacity="0.6"
        strokeWidth="4"
        strokeLinecap="round"
        d="M61 116L69 108M113 116L121 108"
      />
    </>
  ),
  round: <Specs />,
  heart: (
    <>
      <path fill="none" stroke={colours.red} strokeWidth="5" strokeLinecap="round" d={frame} />
      <path
        fill={colours.pink}
        stroke={colours.red}
        strokeWidth="4"
        strokeLinejoin="round"
        d={heart(74, 117, 35) + heart(126, 117, 35)}
      />
      <path
        stroke={colours.white}
        strokeOpacity="0.7"
        strokeWidth="4"
        strokeLinecap="round"
        d="M61 112L66 107M113 112L118 107"
      />
    </>
  ),
  star: (
    <>
      <path fill="none" stroke="#e8ae1c" strokeWidth="5" strokeLinecap="round" d={frame} />
      <path
        fill={colours.yellow}
        stroke="#e8ae1c"
        strokeWidth="4"
        strokeLinejoin="round"
        d={star(74, 118, 25) + star(126, 118, 25)}
      />
    </>
  ),
};
/**
 * Draws nothing for `none`, which has no entry in the table.
 */
export const GlassesPiece = ({ glasses }: { glasses: Glasses }) =>
  glasses === 'none' ? null : GLASSES[glasses];

/**
 * Here too the order matters. The hanging end of the scarf is painted before the band that crosses
 * it, the knot of the bow tie covers the gap between its halves at 98 and 102, and the ear pads
 * cover the ends of the headset's arch. That arch peaks at about y = 43, just above the head. The
 * sparkle of `badge` shares its centre, 130 and 166, with the disc, so the two have to be moved
 * together.
 */
const EXTRAS: Record<Exclude<Extra, 'none'>, ReactNode> = {
  bowtie: (
    <>
      <path
        fill={colours.pink}
        stroke={colours.pink}
        strokeWidth="6"
        strokeLinejoin="round"
        d="M98 160L72 148V174ZM102 160L128 148V174Z"
      />
      <circle cx="100" cy="161" r="8" fill={colours.red} />
    </>
  ),
  scarf: (
    <>
      <path fill="#c43a3f" d="M124 158L146 153L150 192L130 194Z" />
      <path fill={colours.red} d="M31 143Q100 172 169 143Q170 156 163 165Q100 188 37 165Q30 156 31 143Z" />
    </>
  ),
  headset: (
    <>
      <path fill="none" stroke="#5b4a78" strokeWidth="8" d="M27 112C27 20 173 20 173 112" />
      <path
        fill="none"
        stroke={colours.ink}
        strokeWidth="5"
        strokeLinecap="round"
        d="M27 128Q30 158 64 160"
      />
      <rect x="15" y="98" width="21" height="38" rx="10" fill={colours.blue} />
      <rect x="164" y="98" width="21" height="38" rx="10" fill={colours.blue} />
      <circle cx="67" cy="160" r="7" fill={colours.ink} />
    </>
  ),
  badge: (
    <>
      <path fill={colours.blue} d="M116 144H144L137 160H123Z" />
      <circle cx="130" cy="166" r="15" fill={colours.yellow} />
      <path fill={colours.white} d={sparkle(130, 166, 10)} />
    </>
  ),
};
/**
 * Separate from the hat and the glasses, so each of the three can be painted at its own depth and
 * chosen independently of the others.
 */
export const ExtraPiece = ({ extra }: { extra: Extra }) => (extra === 'none' ? null : EXTRAS[extra]);
