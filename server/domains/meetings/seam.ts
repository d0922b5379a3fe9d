/**
 * A browser begins the next piece before it ends the last one, so that nothing is lost in between: a moment is in both, on a busy
 * computer more than one. Where it is, the sound itself tells.
 */
const SLOWER = 4;
/** Encoders begin softly. */
const SOFT_S = 0.04;
const PATTERN_S = 0.08;
/** Pieces share less than that, unless their recorder tells of more. */
const USUAL_S = 2;
/** What it tells is about right. */
const ABOUT_S = 1;
const IS_SAME = 0.7;
/** Of all that both have, compared at once. */
const IS_ALL_SAME = 0.6;
/** Silence is alike everywhere. */
const IS_SOUND = 30;
/** A tone fits in hundreds of places. So many are looked at closely, and the others by so many samples of all that both have. */
const MOST_PLACES = 40;
const AT_A_GLANCE = 400;

/** How many samples at the end of one piece the next one repeats. `told`: so many seconds, by whoever recorded them. */
export function sharedBy(before: Int16Array, after: Int16Array, rate: number, told = 0): number {
  const most = Math.round(Math.max(USUAL_S, told + ABOUT_S) * rate);
  const end = slower(before.subarray(Math.max(0, before.length - most)));
  const begin = slower(after.subarray(0, most));
  const soft = Math.round((SOFT_S * rate) / SLOWER);
  const length = Math.round((PATTERN_S * rate) / SLOWER);
  const first = firstSound(begin, soft, length);
  if (first === null) return 0;
  /** `from`: where the next piece would begin in this one. */
  const likenessFrom = (from: number, step = 1) =>
    likenessOf({ sound: end, at: from + soft }, { sound: begin, at: soft }, end.length - from - soft, step);
  const places: { from: number; likeness: number }[] = [];
  for (let at = end.length - length; at >= first; at--) {
    if (likenessOf({ sound: end, at }, { sound: begin, at: first }, length) < IS_SAME) continue;
    const from = at - first;
    places.push({ from, likeness: likenessFrom(from, Math.ceil((end.length - from) / AT_A_GLANCE)) });
  }
  let best = { likeness: IS_ALL_SAME, shared: 0 };
  for (const { from } of places
    .toSorted((one, other) => other.likeness - one.likeness)
    .slice(0, MOST_PLACES)) {
    const likeness = likenessFrom(from);
    if (likeness > best.likeness) best = { likeness, shared: end.length - from };
  }
  return best.shared * SLOWER;
}

/** The first moment in which there is anything to hear. */
function firstSound(sound: Float32Array, from: number, length: number): number | null {
  for (let at = from; at + length <= sound.length; at += length) {
    const part = sound.subarray(at, at + length);
    const square = part.reduce((sum, sample) => sum + sample ** 2, 0);
    if (Math.sqrt(square / length) > IS_SOUND) return at;
  }
  return null;
}

type Spot = { sound: Float32Array; at: number };

/** From -1 to 1, whatever their loudness. `step`: from one sample that is compared to the next. */
function likenessOf(one: Spot, other: Spot, length: number, step = 1): number {
  let [product, square, otherSquare] = [0, 0, 0];
  for (let place = 0; place < length; place += step) {
    const [a, b] = [one.sound[one.at + place] ?? 0, other.sound[other.at + place] ?? 0];
    product += a * b;
    square += a * a;
    otherSquare += b * b;
  }
  return product / (Math.sqrt(square * otherSquare) || Infinity);
}

function slower(samples: Int16Array): Float32Array {
  const slow = new Float32Array(Math.floor(samples.length / SLOWER));
  for (let at = 0; at < slow.length; at++) {
    let sum = 0;
    for (let one = 0; one < SLOWER; one++) sum += samples[at * SLOWER + one] ?? 0;
    slow[at] = sum / SLOWER;
  }
  return slow;
}
