/** Thirty small moving pictures, drawn around the middle of a sheet of 320 by 240. */
export type Picture = { slug: string; title: string; words: string; svg: (moves: boolean) => string };

type Motion = 'bob' | 'rock' | 'beat' | 'spin';

/**
 * Attributes for the `animateTransform` in `svg`. Each motion ends where it began (a full turn for
 * `spin`), so the endless repeat shows no jump. Turning and scaling happen around 0 0, which is
 * why drawings are centred there. For `bob`, y runs from 5 to -9 and back, and smaller y is higher
 * up.
 */
const MOTIONS: Record<Motion, string> = {
  bob: 'type="translate" values="0 5;0 -9;0 5" dur="1.1s"',
  rock: 'type="rotate" values="-9;9;-9" dur="0.9s"',
  beat: 'type="scale" values="1;1.13;1" dur="0.8s"',
  spin: 'type="rotate" values="0;360" dur="6s"',
};

const INK = '#3b2a4a';
/**
 * For open strokes: with `fill="none"` a curve stays a line, where SVG would otherwise fill the
 * area it spans with black.
 */
const line = (path: string, color = INK, width = 8) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const shape = (path: string, color: string) => `<path d="${path}" fill="${color}"/>`;
/**
 * `x` and `y` are the centre and `size` is the radius, so a size of 72 is 144 across.
 */
const dot = (x: number, y: number, size: number, color = INK) =>
  `<circle cx="${x}" cy="${y}" r="${size}" fill="${color}"/>`;
/**
 * Unlike in `dot`, `x` and `y` are the top left corner here. To centre a box of width 124, `x` has
 * to be -62. A `round` of 0 gives sharp corners.
 */
const box = (x: number, y: number, width: number, height: number, color: string, round = 8) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${color}"/>`;

const HEART = 'M0 60C-95 -5 -60 -75 0 -35C60 -75 95 -5 0 60Z';
/**
 * Made while the module loads, so `line` and `dot` have to stand above this and `EYES`. The curve
 * is pulled towards y 50 but reaches only 34, halfway from 18, as a quadratic curve doesn't touch
 * its control point.
 */
const SMILE = line('M-32 18Q0 50 32 18');
const EYES = dot(-24, -16, 8) + dot(24, -16, 8);
/**
 * SVG paints in the order of the text, so the yellow disc comes first. With `parts` before it,
 * eyes and mouth would be hidden.
 */
const face = (parts: string) => dot(0, 0, 72, '#ffd45e') + parts;
/**
 * The path is scaled first and moved afterwards, so `x` and `y` count in units of the sheet. With
 * the two swapped, an `x` of -26 would move it by about 7 only.
 */
const small = (path: string, x: number, y: number, color: string) =>
  `<g transform="translate(${x} ${y}) scale(0.28)">${shape(path, color)}</g>`;
/**
 * Each ray is the same upright stroke, from 66 to 84 above the middle, turned by its share of the
 * circle: 10 rays stand 36 degrees apart. The stroke starts outside the sun's disc of radius 48,
 * which leaves a gap between them.
 */
const rays = (count: number, color: string) =>
  Array.from(
    { length: count },
    (_, ray) => `<g transform="rotate(${(ray * 360) / count})">${line('M0 -66V-84', color, 10)}</g>`,
  ).join('');

/**
 * Coordinates run from -160 to 160 across and from -120 to 120 down, with room needed for the
 * motion. The order here is the order in which pages list the pictures. A slug must be unique, as
 * lookups take the first match, and made of small letters and hyphens, or the file route won't
 * find it. It must not end in "-still", which that route reads as the mark for a picture without
 * motion.
 */
const DRAWN: [slug: string, title: string, words: string, sheet: string, motion: Motion, drawing: string][] =
  [
    ['big-smile', 'Big smile', 'happy yes glad', '#d9f2ff', 'bob', face(EYES + SMILE)],
    [
      'laughing',
      'Laughing',
      'lol haha funny',
      '#ffe3ec',
      'rock',
      face(
        line('M-34 -12L-22 -20L-12 -12M12 -12L22 -20L34 -12') +
          shape('M-34 12H34Q28 50 0 50Q-28 50 -34 12Z', INK),
      ),
    ],
    ['wink', 'Wink', 'joke deal', '#e7e0ff', 'rock', face(dot(-24, -16, 8) + line('M14 -16H34') + SMILE)],
    ['wow', 'Wow', 'surprised what really', '#fff1cf', 'beat', face(EYES + dot(0, 30, 14))],
    ['oh-no', 'Oh no', 'sad sorry', '#dbe6f5', 'bob', face(EYES + line('M-28 40Q0 14 28 40'))],
    [
      'love-it',
      'Love it',
      'heart eyes great',
      '#ffdfe6',
      'beat',
      face(small(HEART, -26, -16, '#e5405e') + small(HEART, 26, -16, '#e5405e') + SMILE),
    ],
    [
      'sleepy',
      'So sleepy',
      'tired monday good night',
      '#d6d9f7',
      'bob',
      face(line('M-34 -12Q-24 -4 -14 -12M14 -12Q24 -4 34 -12') + dot(0, 28, 9)),
    ],
    [
      'cool',
      'Cool',
      'sunglasses easy no problem',
      '#d6f5ea',
      'rock',
      face(
        box(-44, -28, 38, 24, INK) +
          box(6, -28, 38, 24, INK) +
          line('M-8 -20H8') +
          line('M-22 24Q6 38 30 18'),
      ),
    ],
    [
      'hmm',
      'Hmm',
      'thinking maybe',
      '#f3e8d6',
      'rock',
      face(EYES + line('M12 -40L36 -34') + line('M-20 32L22 26')),
    ],
    ['thank-you', 'Thank you', 'thanks heart love', '#ffe3ec', 'beat', shape(HEART, '#e5405e')],
    [
      'well-done',
      'Well done',
      'star great job bravo',
      '#e3ecff',
      'spin',
      shape('M0 -74L20 -26L72 -22L32 12L45 62L0 34L-45 62L-32 12L-72 -22L-20 -26Z', '#ffc02e'),
    ],
    [
      'good-morning',
      'Good morning',
      'sun hello hi',
      '#d9f2ff',
      'spin',
      dot(0, 0, 48, '#ffc02e') + rays(10, '#ffc02e'),
    ],
    [
      'rainy-day',
      'Rainy day',
      'weather cloud umbrella',
      '#dbe6f5',
      'bob',
      line('M-36 46L-44 68M0 46L-8 68M36 46L28 68', '#4a8fe0') +
        dot(-34, 8, 30, '#8fa3bd') +
        dot(4, -10, 40, '#8fa3bd') +
        dot(42, 10, 28, '#8fa3bd') +
        box(-36, 8, 80, 30, '#8fa3bd', 15),
    ],
    [
      'coffee-time',
      'Coffee time',
      'break tea',
      '#f3e8d6',
      'bob',
      line('M-18 -66Q-28 -50 -18 -36M12 -66Q2 -50 12 -36', '#b79f8c') +
        line('M44 -8Q74 -6 62 18Q54 28 40 26', '#a5572f', 11) +
        shape('M-52 -22H46V20Q46 58 -3 58Q-52 58 -52 20Z', '#a5572f'),
    ],
    [
      'happy-birthday',
      'Happy birthday',
      'cake party',
      '#ffe3ec',
      'bob',
      box(-62, 0, 124, 58, '#b9683c') +
        box(-62, -12, 124, 24, '#fff6ec') +
        box(-6, -50, 12, 38, '#7a5cd6', 4) +
        dot(0, -62, 9, '#ffb02e'),
    ],
    [
      'party',
      'Party',
      'balloon friday weekend',
      '#e7e0ff',
      'rock',
      line('M0 38Q14 60 0 84', INK, 4) +
        shape('M0 44C-50 10 -46 -72 0 -72C46 -72 50 10 0 44Z', '#e5405e') +
        dot(-16, -36, 8, '#ffb9c6'),
    ],
    [
      'ship-it',
      'Ship it',
      'rocket go launch',
      '#d6d9f7',
      'bob',
      shape('M-14 44L0 82L14 44Z', '#ffb02e') +
        shape('M-26 12L-52 50L-22 44ZM26 12L52 50L22 44Z', '#e5405e') +
        shape('M0 -84C42 -44 30 20 22 48H-22C-30 20 -42 -44 0 -84Z', '#f4f6fb') +
        dot(0, -22, 13, '#4a8fe0'),
    ],
    [
      'done',
      'Done',
      'check yes finished ok',
      '#d6f5ea',
      'beat',
      dot(0, 0, 70, '#2fa36b') + line('M-32 2L-8 28L36 -24', '#ffffff', 15),
    ],
    [
      'nope',
      'Nope',
      'no cross stop',
      '#ffe0dc',
      'rock',
      dot(0, 0, 70, '#d9453d') + line('M-26 -26L26 26M26 -26L-26 26', '#ffffff', 15),
    ],
    [
      'what',
      'What?',
      'question how',
      '#fff1cf',
      'rock',
      line('M-26 -32Q-22 -66 8 -62Q44 -54 26 -18Q4 0 2 22', '#e08a1e', 17) + dot(2, 54, 11, '#e08a1e'),
    ],
    [
      'in-a-minute',
      'In a minute',
      'clock wait late soon',
      '#e3ecff',
      'rock',
      dot(0, 0, 70, '#4a8fe0') + dot(0, 0, 56, '#ffffff') + line('M0 -34V0L24 14'),
    ],
    [
      'reminder',
      'Do not forget',
      'bell remember',
      '#fff1cf',
      'rock',
      dot(0, 52, 13, '#a66b12') + shape('M-62 42C-36 20 -50 -62 0 -62C50 -62 36 20 62 42Z', '#ffc02e'),
    ],
    [
      'on-fire',
      'On fire',
      'hot flame great',
      '#ffe6d4',
      'beat',
      shape(
        'M2 -80C14 -34 60 -20 50 28C44 62 20 72 0 72C-34 72 -56 46 -48 12C-42 -10 -24 -14 -22 -40C-6 -34 2 -50 2 -80Z',
        '#f2622e',
      ) + shape('M0 -6C10 18 26 24 22 46C18 64 -18 64 -22 44C-24 26 -4 20 0 -6Z', '#ffc84a'),
    ],
    [
      'fixed-it',
      'Fixed it',
      'repair wrench works',
      '#dbe6f5',
      'rock',
      line('M-34 48L20 -14', '#71829b', 24) + line('M12 -52Q-8 -22 20 -8Q44 2 58 -26', '#71829b', 20),
    ],
    [
      'going-home',
      'Going home',
      'house bye evening',
      '#d6f5ea',
      'bob',
      box(-48, -12, 96, 74, '#fff6ec', 4) +
        shape('M-72 -6L0 -70L72 -6Z', '#d9604a') +
        box(-14, 20, 28, 42, '#7a5cd6', 4),
    ],
    [
      'on-my-way',
      'On my way',
      'van coming car',
      '#d9f2ff',
      'bob',
      shape('M-84 36V-30Q-84 -40 -74 -40H22Q46 -40 60 -8L84 4V36Z', '#7a5cd6') +
        shape('M20 -28H26Q38 -26 46 -6H20Z', '#d9f2ff') +
        dot(-44, 38, 18) +
        dot(46, 38, 18),
    ],
    [
      'for-you',
      'For you',
      'gift present surprise',
      '#ffe3ec',
      'beat',
      box(-58, -18, 116, 78, '#4a8fe0') +
        box(-10, -18, 20, 78, '#ffc02e', 0) +
        line('M0 -20Q-46 -66 -34 -26Q-24 -18 0 -20Q46 -66 34 -26Q24 -18 0 -20', '#ffc02e', 9),
    ],
    [
      'good-idea',
      'Good idea',
      'light bulb smart',
      '#e7e0ff',
      'beat',
      dot(0, -14, 50, '#ffd45e') + box(-20, 34, 40, 28, '#8b95a8') + line('M-14 2L0 -16L14 2'),
    ],
    [
      'you-won',
      'You won',
      'trophy cup champion first',
      '#fff1cf',
      'bob',
      line('M-40 -50Q-78 -44 -42 -6M40 -50Q78 -44 42 -6', '#d99a15', 9) +
        shape('M-42 -64H42Q44 20 8 24V44H30V62H-30V44H-8V24Q-44 20 -42 -64Z', '#ffc02e'),
    ],
    [
      'take-care',
      'Take care',
      'flower get well soon',
      '#d6f5ea',
      'spin',
      [0, 72, 144, 216, 288]
        .map((turn) => `<g transform="rotate(${turn})">${dot(0, -42, 30, '#e887b8')}</g>`)
        .join('') + dot(0, 0, 25, '#ffd45e'),
    ],
  ];

/**
 * The title is joined to the search words, so a row needn't repeat it: "wink" is found though its
 * own words are "joke deal". All is put in small letters because the search lowers what was typed
 * and then compares exactly.
 */
export const pictures: readonly Picture[] = DRAWN.map(([slug, title, words, sheet, motion, drawing]) => ({
  slug,
  title,
  words: `${title} ${words}`.toLowerCase(),
  // The drawing is already a finished string, and a call only wraps it. Without motion the inner
  // group has no transform, so a still picture stands exactly in the middle, while a `bob` starts
  // 5 lower.
  svg: (moves) => {
    const motionOf = moves
      ? `<animateTransform attributeName="transform" ${MOTIONS[motion]} repeatCount="indefinite"/>`
      : '';
    // Two groups are needed: the animation sets the transform of the group it stands in, replacing
    // what is there. On the outer group it would override the move to 160 120, and the drawing
    // would jump to the top left corner. The sheet's `rect` stays outside both, so the background
    // doesn't move. `xmlns` has to be there for browsers to show the file as an image.
    return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 240" width="320" height="240"><rect width="320" height="240" fill="${sheet}"/><g transform="translate(160 120)"><g>${motionOf}${drawing}</g></g></svg>`;
  },
}));
